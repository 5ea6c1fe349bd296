// The program speaks to this worker: only extensions can set a page's zoom.
