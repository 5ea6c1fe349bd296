import { bytesOf, type LayerOptimized, type LineType, PointType } from './schema';

/** The moves of one layer, gathered into its record. */
export class LayerPath {
  /** Where the layer is printed; NaN until something is. */
  height = Number.NaN;
  readonly #points: number[] = [];
  readonly #types: LineType[] = [];
  readonly #widths: number[] = [];
  readonly #speeds: number[] = [];
  readonly #seconds: number[] = [];

  constructor(
    readonly id: number,
    readonly thickness: number,
  ) {}

  /** `speed` in millimetres a second, `volume` in cubic millimetres. */
  add(from: ArrayLike<number>, to: ArrayLike<number>, type: LineType, speed: number, volume: number): void {
    const length = Math.sqrt((to[0] - from[0]) ** 2 + (to[1] - from[1]) ** 2);
    if (!(length > 0)) return;
    if (this.#points.length === 0) this.#points.push(from[0], from[1]);
    this.#points.push(to[0], to[1]);
    this.#types.push(type);
    this.#widths.push(volume / (length * this.thickness));
    this.#speeds.push(speed);
    this.#seconds.push(length / speed);
    if (volume > 0 && Number.isNaN(this.height)) this.height = to[2];
  }

  get isEmpty(): boolean {
    return this.#types.length === 0;
  }

  /**
   * The written speeds know nothing of acceleration: they are scaled so that the layer takes the time that the engine
   * gives. That time is also shared out in `secondsByType`.
   */
  toRecord(duration: number, headHeight: number, secondsByType: Float64Array): LayerOptimized {
    const written = this.#seconds.reduce((sum, seconds) => sum + seconds, 0);
    const slowdown = duration > 0 ? duration / written : 1;
    this.#types.forEach((type, move) => {
      secondsByType[type] += this.#seconds[move] * slowdown;
    });
    const segment = {
      extruder: 0,
      pointType: PointType.Point2D,
      points: bytesOf(new Float32Array(this.#points)),
      lineType: new Uint8Array(this.#types),
      lineWidth: bytesOf(new Float32Array(this.#widths)),
      lineThickness: bytesOf(new Float32Array(this.#types.length).fill(this.thickness)),
      lineFeedrate: bytesOf(new Float32Array(this.#speeds.map((speed) => speed / slowdown))),
    };
    const height = Number.isNaN(this.height) ? headHeight : this.height;
    return { id: this.id, height, thickness: this.thickness, pathSegment: [segment] };
  }
}
