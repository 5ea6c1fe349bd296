import {
  floatsOf,
  type LayerOptimized,
  LineType,
  type PathSegment,
  PointType,
} from '../../platform/slicing-engine/schema';

export interface LayerManifestEntry {
  /** The number of steps: moves of the head, in print order. */
  nSeq: number;
  /** When each step ends, in seconds from the start of the layer. */
  time: Float32Array;
  timeAccum: number;
  /** x and y at the end of each step. */
  head_position: Float32Array;
  z: number;
  /** When the layer begins; known only once all layers are there. */
  timeOffset: number;
}

interface ToolpathArrays {
  aVertices: Float32Array;
  /** Of a travel: its direction, or the opposite, for the two sides of its line. */
  aNormal: Int8Array;
  aLayerId: Int16Array | Float32Array;
  aSeqId: Uint16Array | Float32Array;
  aLineType: Uint8Array;
  index: Uint32Array;
}

export interface ToolpathOutput extends ToolpathArrays {
  manifest: Map<number, LayerManifestEntry>;
}

export type PreviewWorkerMessage = { action: 'addLayer'; layerOptimized: LayerOptimized } | { action: 'getOutput' };

const SHORT_LAYER_IDS = 2 ** 15;
const SHORT_STEP_IDS = 2 ** 16;
const UNIT = 127;
/** The cosine of the sharpest corner that one strand goes round. */
const SHARPEST_TURN = -0.2;
const SAME_WIDTH = 0.1;
/** Two rings of three corners, joined by two faces. */
const MOST_VERTICES = 6;
const MOST_INDICES = 12;

const isTravel = (type: LineType) => type === LineType.MoveCombing || type === LineType.MoveRetraction;

/** Where a strand is cut through: its middle, the way to its left edge, and the step that it belongs to. */
interface Ring {
  x: number;
  y: number;
  leftX: number;
  leftY: number;
  step: number;
}

/**
 * The strands of one layer. A strand is a roof, from the two lower edges of the line up to its middle, shaded as if
 * it were round; moves that continue each other share their ring. The last corner of each triangle belongs to its
 * move's end, and gives the whole triangle its step.
 */
class LayerStrands {
  readonly arrays: ToolpathArrays;
  readonly entry: LayerManifestEntry;
  vertexCount = 0;
  indexCount = 0;

  constructor(readonly layer: LayerOptimized) {
    const nSeq = layer.pathSegment.reduce((sum, { lineType }) => sum + lineType.length, 0);
    const [time, head_position] = [new Float32Array(nSeq), new Float32Array(nSeq * 2)];
    this.entry = { nSeq: 0, time, timeAccum: 0, head_position, z: layer.height, timeOffset: 0 };
    this.arrays = allocate(nSeq * MOST_VERTICES, nSeq * MOST_INDICES, [layer.id], nSeq);
    for (const segment of layer.pathSegment) this.#addSegment(segment);
    this.arrays.aLayerId.fill(layer.id);
    this.entry.timeAccum = time.at(-1) ?? 0;
  }

  #addSegment({ pointType, lineType, ...bytes }: PathSegment): void {
    const [points, widths, thicknesses, speeds] = [
      bytes.points,
      bytes.lineWidth,
      bytes.lineThickness,
      bytes.lineFeedrate,
    ].map(floatsOf);
    const stride = pointType === PointType.Point3D ? 3 : 2;
    const wayOf = (move: number) => {
      const [dx, dy] = [0, 1].map((axis) => points[(move + 1) * stride + axis] - points[move * stride + axis]);
      const length = Math.sqrt(dx * dx + dy * dy);
      return { length, x: dx / length || 0, y: dy / length || 0 };
    };
    let isJoined = false;
    let way = wayOf(0);
    for (let move = 0; move < lineType.length; move++) {
      const [type, width, next] = [lineType[move], widths[move], wayOf(move + 1)];
      const [fromX, fromY] = [points[move * stride], points[move * stride + 1]];
      const [x, y] = [points[(move + 1) * stride], points[(move + 1) * stride + 1]];
      const step = this.#addStep(x, y, way.length / speeds[move]);
      const from = { x: fromX, y: fromY, leftX: -way.y, leftY: way.x, step };
      if (isTravel(type)) this.#addLine(from, { ...from, x, y }, type);
      else {
        if (!isJoined) this.#addRing(from, width, thicknesses[move], type);
        const turn = way.x * next.x + way.y * next.y;
        isJoined =
          lineType[move + 1] === type &&
          turn > SHARPEST_TURN &&
          Math.abs(widths[move + 1] - width) <= width * SAME_WIDTH;
        const [leftX, leftY] = isJoined
          ? [-(way.y + next.y) / (1 + turn), (way.x + next.x) / (1 + turn)]
          : [-way.y, way.x];
        this.#addRing({ x, y, leftX, leftY, step }, width, thicknesses[move], type);
        this.#addQuad(this.vertexCount - 6, 3);
        this.#addQuad(this.vertexCount - 5, 3);
      }
      way = next;
    }
  }

  #addStep(x: number, y: number, seconds: number): number {
    const { time, head_position } = this.entry;
    const step = this.entry.nSeq++;
    time[step] = (step > 0 ? time[step - 1] : 0) + (Number.isFinite(seconds) ? seconds : 0);
    head_position[step * 2] = x;
    head_position[step * 2 + 1] = y;
    return step;
  }

  #addRing({ x, y, leftX, leftY, step }: Ring, width: number, thickness: number, type: LineType): void {
    const length = Math.sqrt(leftX * leftX + leftY * leftY) || 1;
    for (let side = 1; side >= -1; side--) {
      const z = this.layer.height - (side === 0 ? 0 : thickness);
      this.#setNormal((side * leftX) / length, (side * leftY) / length, side === 0 ? 1 : 0);
      this.#addVertex(x + (side * leftX * width) / 2, y + (side * leftY * width) / 2, z, step, type);
    }
  }

  /** Without any width: the shader gives it one pixel. */
  #addLine(from: Ring, to: Ring, type: LineType): void {
    for (const { x, y, leftX, leftY, step } of [from, to]) {
      for (let side = 1; side >= -1; side -= 2) {
        this.#setNormal(side * leftY, -side * leftX, 0);
        this.#addVertex(x, y, this.layer.height, step, type);
      }
    }
    this.#addQuad(this.vertexCount - 4, 2);
  }

  #setNormal(x: number, y: number, z: number): void {
    const { aNormal } = this.arrays;
    aNormal[this.vertexCount * 3] = x * UNIT;
    aNormal[this.vertexCount * 3 + 1] = y * UNIT;
    aNormal[this.vertexCount * 3 + 2] = z * UNIT;
  }

  #addVertex(x: number, y: number, z: number, step: number, type: LineType): void {
    const { aVertices, aSeqId, aLineType } = this.arrays;
    const vertex = this.vertexCount++;
    aVertices[vertex * 3] = x;
    aVertices[vertex * 3 + 1] = y;
    aVertices[vertex * 3 + 2] = z;
    aSeqId[vertex] = step;
    aLineType[vertex] = type;
  }

  /** Joins a corner and its neighbour with those of the next ring. */
  #addQuad(corner: number, ringSize: number): void {
    const end = corner + ringSize;
    this.arrays.index.set([corner, corner + 1, end + 1, corner, end + 1, end], this.indexCount);
    this.indexCount += 6;
  }
}

function allocate(vertices: number, indices: number, layerIds: number[], mostSteps: number): ToolpathArrays {
  return {
    aVertices: new Float32Array(vertices * 3),
    aNormal: new Int8Array(vertices * 3),
    aLayerId: new (layerIds.every((id) => id < SHORT_LAYER_IDS) ? Int16Array : Float32Array)(vertices),
    aSeqId: new (mostSteps <= SHORT_STEP_IDS ? Uint16Array : Float32Array)(vertices),
    aLineType: new Uint8Array(vertices),
    index: new Uint32Array(indices),
  };
}

/** Turns layers into one mesh and their time table. */
export class ToolpathMesh {
  readonly #layers: LayerStrands[] = [];

  addLayer(layer: LayerOptimized): void {
    this.#layers.push(new LayerStrands(layer));
  }

  getOutput(): ToolpathOutput {
    const layers = this.#layers;
    const manifest = new Map(layers.map(({ layer, entry }) => [layer.id, entry]));
    const whole = allocate(
      layers.reduce((sum, { vertexCount }) => sum + vertexCount, 0),
      layers.reduce((sum, { indexCount }) => sum + indexCount, 0),
      [...manifest.keys()],
      layers.reduce((most, { entry }) => Math.max(most, entry.nSeq), 0),
    );
    let vertices = 0;
    let indices = 0;
    for (const { arrays, vertexCount, indexCount } of layers.splice(0)) {
      for (const name of ['aVertices', 'aNormal'] as const)
        whole[name].set(arrays[name].subarray(0, vertexCount * 3), vertices * 3);
      for (const name of ['aLayerId', 'aSeqId', 'aLineType'] as const)
        whole[name].set(arrays[name].subarray(0, vertexCount), vertices);
      for (let at = 0; at < indexCount; at++) whole.index[indices++] = arrays.index[at] + vertices;
      vertices += vertexCount;
    }
    return { ...whole, manifest };
  }
}
