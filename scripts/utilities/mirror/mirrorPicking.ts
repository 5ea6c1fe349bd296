import type { Vector3 } from 'three';
import { arePointsInLine } from '../../../kernel/drawing/drawingPlane';
import type { PlainPoint, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import { warn } from '../../core/texts';
import { type PointPicking, pickPoints } from '../../selection/pointPicking/pickPoints';
import { chooseEdge } from './edgeChoosing';
import type { MirrorPicks } from './mirrorMath';

/** What the user is asked to click; nothing while the pointer is free. */
export type PickKind = 'edge' | 'line' | 'point' | 'plane' | 'offset' | '';

interface PickListeners {
  picks: MirrorPicks;
  /** The pick is whole, and the pointer free. */
  done(kind: PickKind, point?: Vector3): void;
  /** The originals that are shown beside their mirror images. */
  findCopies(): readonly SceneObject[];
}

const NOWHERE: PlainPoint = { x: 0, y: 0, z: 0 };

export const makeEmptyPicks = (): MirrorPicks => ({
  pointData: { isSet: false, vertexId: -1, meshUUID: '', point: NOWHERE },
  edgeData: { isSet: false, edgeId: -1, meshUUID: '', pointA: NOWHERE, pointB: NOWHERE },
  drawPlaneData: { isSet: false, pointA: NOWHERE, pointB: NOWHERE, pointC: NOWHERE },
});

/** At most one pick is active. */
export class MirrorPicking {
  kind: PickKind = '';
  readonly #listeners: PickListeners;
  #picking: Partial<PointPicking> & { stop(): void } = { stop() {} };

  constructor(listeners: PickListeners) {
    this.#listeners = listeners;
  }

  stop(): void {
    this.#picking.stop();
    this.kind = '';
  }

  /** Not one that a button of the panel has started. */
  isOfMode = (): boolean => this.kind === 'edge' || this.kind === 'line' || this.kind === 'point';

  clickTaughtPoint(): void {
    this.#picking.clickTaughtPoint?.();
  }

  start(kind: PickKind): void {
    this.stop();
    this.kind = kind;
    const { picks, findCopies } = this.#listeners;
    if (kind === 'edge') {
      this.#picking = chooseEdge((line) => {
        picks.edgeData = line;
        this.#end();
      });
    } else if (kind === 'line') {
      this.#picking = pickPoints({ amount: 2, onDone: ([a, b]) => this.#drawLine(a.point, b.point) });
    } else if (kind === 'point') {
      this.#picking = pickPoints({
        amount: 1,
        onDone: ([{ point, vertexId, object }]) => {
          const ofSketch = object && !isMesh(object) && vertexId !== -1;
          const vertex = ofSketch ? { vertexId, meshUUID: object.uuid } : { vertexId: -1, meshUUID: '' };
          picks.pointData = { isSet: true, point: plainPoint(point), ...vertex };
          this.#end(point);
        },
      });
    } else if (kind === 'plane') {
      this.#picking = pickPoints({ amount: 3, onDone: ([a, b, c]) => this.#drawPlane(a.point, b.point, c.point) });
    } else if (kind === 'offset') {
      const findTargets = () => ({ others: findCopies() });
      const onDone = ([{ point }]: { point: Vector3 }[]) => this.#end(point);
      this.#picking = pickPoints({ amount: 1, takesAnyButton: true, findTargets, onDone });
    }
  }

  #drawLine(a: Vector3, b: Vector3): void {
    if (a.distanceTo(b) === 0) {
      this.start('line');
      return;
    }
    this.#listeners.picks.edgeData = {
      isSet: true,
      edgeId: -1,
      meshUUID: '',
      pointA: plainPoint(a),
      pointB: plainPoint(b),
    };
    this.#end();
  }

  #drawPlane(a: Vector3, b: Vector3, c: Vector3): void {
    if (arePointsInLine(a, b, c)) {
      warn('messages/colinearPointsToSetPlane');
      this.start('plane');
      return;
    }
    this.#listeners.picks.drawPlaneData = {
      isSet: true,
      pointA: plainPoint(a),
      pointB: plainPoint(b),
      pointC: plainPoint(c),
    };
    this.#end();
  }

  #end(point?: Vector3): void {
    const { kind } = this;
    this.kind = '';
    this.#listeners.done(kind, point);
  }
}
