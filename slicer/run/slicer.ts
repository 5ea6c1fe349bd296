import type { BufferGeometry } from 'three';
import {
  type Bytes,
  decode,
  encodeSlice,
  fullTypeName,
  type LayerOptimized,
  type PrintTimeMaterialEstimates,
  type SettingTexts,
  type SlicerWorkerAnswer,
  type SlicerWorkerRequest,
} from '../../platform/slicing-engine/schema';
import { inBuildFolder } from '../state/page';
import { GCodeStorage } from './gcodeStorage';
import { type LogListener, OutputParser } from './outputParser';

interface SlicerDelegate extends LogListener {
  Progress(amount: number): void;
  PrintTimeMaterialEstimates(estimates: PrintTimeMaterialEstimates): void;
  /** The layer's bytes lie in one buffer, which the receiver may take over. */
  LayerOptimized(layer: LayerOptimized): void;
}

export interface SliceEntry {
  /** Positions only, three a triangle, in millimetres. */
  object: BufferGeometry;
  settings: SettingTexts;
}

export function positionsOf({ attributes }: BufferGeometry): Float32Array<ArrayBuffer> {
  const { array } = attributes['position'];
  if (!(array instanceof Float32Array && array.buffer instanceof ArrayBuffer)) return new Float32Array(array);
  return new Float32Array(array.buffer, array.byteOffset, array.length);
}

/** The page's side of the slicing worker. */
export class Slicer {
  readonly gcode = new GCodeStorage();
  readonly output_parser = new OutputParser(this);
  delegate: SlicerDelegate | undefined;
  #session = this.start_worker();

  /** Never settles when the worker is ended meanwhile. */
  async slice(objects: readonly SliceEntry[], settings: SettingTexts): Promise<Bytes> {
    const session = this.#session;
    session.isFresh = false;
    const entries = objects.map(({ object, settings }) => ({ positions: positionsOf(object), settings }));
    const request = encodeSlice(entries, settings);
    this.gcode.init();
    this.gcode.setPrefix(new Uint8Array());
    await Promise.race([session.wasm_ready, session.failure]);
    const output = new Promise<Bytes>((resolve) => {
      if (session !== this.#session) return;
      const finish = settings['__crv_output_type'] === 'x3g' ? (gcode: Bytes) => this.#convert(gcode) : resolve;
      session.worker.onmessage = ({ data }: MessageEvent<SlicerWorkerAnswer>) => {
        if (data.fn === 'x3g') resolve(data.args[0]);
        else if (data.fn === 'pb') this.#receive(...data.args, finish);
        else if (data.fn) this.output_parser[data.fn](data.args[0]);
      };
      this.#post({ fn: 'slice', args: [request] });
    });
    return Promise.race([output, session.failure]);
  }

  /** Costs nothing while the worker is unused: one keystroke asks for it dozens of times. */
  restart(): void {
    if (this.#session.isFresh) return;
    this.stop_worker();
    this.#session = this.start_worker();
  }

  destructor(): void {
    this.stop_worker();
  }

  start_worker() {
    const worker = new Worker(inBuildFolder('slicer_wasm'));
    const wasm_ready = new Promise((resolve) => {
      worker.onmessage = resolve;
    });
    const failure = new Promise<never>((_, reject) => {
      worker.onerror = (event) => {
        event.preventDefault();
        reject(new Error(event.message || 'The slicing engine could not be loaded. Reload the slicer.'));
      };
    });
    // The next slicing is told; nobody else needs to be.
    failure.catch(() => {});
    return { worker, wasm_ready, failure, isFresh: true };
  }

  stop_worker(): void {
    const { worker } = this.#session;
    worker.onmessage = null;
    worker.onerror = (event) => event.preventDefault();
    worker.terminate();
  }

  #post(request: SlicerWorkerRequest): void {
    this.#session.worker.postMessage(request, [request.args[0].buffer]);
  }

  #convert(gcode: Bytes): void {
    this.#post({ fn: 'x3g', args: [gcode] });
    this.delegate?.status?.('Converting to X3G');
  }

  #receive(type: string, bytes: Bytes, finish: (gcode: Bytes) => void): void {
    switch (type) {
      case fullTypeName('Progress'):
        this.delegate?.Progress(decode('Progress', bytes).amount);
        break;
      case fullTypeName('GCodeLayer'):
        this.gcode.append(decode('GCodeLayer', bytes).data);
        break;
      case fullTypeName('GCodePrefix'):
        this.gcode.setPrefix(decode('GCodePrefix', bytes).data);
        break;
      case fullTypeName('PrintTimeMaterialEstimates'):
        this.delegate?.PrintTimeMaterialEstimates(decode('PrintTimeMaterialEstimates', bytes));
        break;
      case fullTypeName('LayerOptimized'):
        this.delegate?.LayerOptimized(decode('LayerOptimized', bytes));
        break;
      case fullTypeName('SlicingFinished'):
        this.gcode.finalize();
        finish(this.gcode.stealArrayBuffer());
    }
  }
}
