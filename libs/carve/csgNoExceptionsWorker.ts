// @address libs/carve/csg-noexceptions
// The engine does without WebAssembly's exceptions, so one script serves both kinds of web view.
import './csgWorker';
