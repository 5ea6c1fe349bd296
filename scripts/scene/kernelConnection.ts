/*
 * Hands the kernel its callbacks and the worker runner for large mesh passes, as a side effect of
 * being imported. The services and global functions are looked up when a callback runs, not when
 * it is connected, so they may be set up later.
 */
import { connectKernel } from '../../kernel/base/hooks';
import { sendLargePassesTo } from '../../kernel/geometry/passes/passes';
import { Services } from '../core/services';
import { fireControlEvent } from '../ui/widgets/controlEvent';
import { runPassInWorker } from './meshPassWorker';

/** The kernel knows no services: here it gets what it needs of the program around it. */
connectKernel({
  reportError: (...details) => globalThis.reportAppError(...details),
  reportWarning: (...details) => globalThis.reportAppWarning(...details),
  trace: (...details) => globalThis.skipAppLog(...details),
  startAction: (name) => Services.codeService.startAction(name),
  beginCancelableProcess: (step) => Services.codeService.beginCancelableProcess(step),
  resolveAddress: (address) => Services.siteLoader.resolveDeploymentUrl(address),
  processList: (...list) => Services.codeService.processListInThreads(...list),
  findElement: (id) => document.getElementById(id),
  tellControl(id, type, told) {
    // Without an element of that id, the message is dropped silently.
    const control = document.getElementById(id);
    if (control) fireControlEvent(control, type, told);
  },
  makeCanvas: (width, height) => Object.assign(document.createElement('canvas'), { width, height }),
});

sendLargePassesTo(runPassInWorker);
