// The program speaks to this worker: only extensions can change headers without reading what a request carries.
