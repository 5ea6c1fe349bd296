/*
 * Reduces the number of triangles in the selected solids and offers this as a tool with an
 * explicit Apply. The intensity is turned into a target number of triangles and a limit on how far
 * the surface may move, and each solid is then simplified in a worker, one after another. The
 * results are only collected at first; the objects change when the returned change() is called. If
 * fewer triangles went than were asked for, a text about it reaches the panel and, on completion,
 * a notification.
 */
import type { BufferGeometry } from 'three';
import type { Geometry } from '../../../kernel/geometry/contracts';
import { geometryOfTriangles } from '../../../kernel/mesh/newGeometry';
import { QEEC } from '../../../libs/qeec/client';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { warnOfLosses } from '../../modelling/losses';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
} from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import type { WorkProgress } from '../../tools/longWork';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { recordToolUse } from '../../tools/tutorialSettings';
import { withWorker } from '../../tools/workerWork';
import { type SolidTarget, solidsOf } from '../changedSolids';

/** Named as the options of the module; those without a control keep their defaults. */
type SimplifySettings = {
  /** The intensity. */
  smoothness: number;
  optimal_placement: boolean;
  normal_check: boolean;
  preserve_topology: boolean;
  preserve_boundary: boolean;
  quality_quadric_weight: number;
  boundary_quadric_weight: number;
  quality_thr: number;
  quality_weight: boolean;
};

declare module '../../core/services' {
  interface ServiceMap {
    /** Simplify for solids: makes them of fewer triangles. */
    simplifyMeshService: ExplicitSaveTool<SimplifySettings>;
  }
}

const DEFAULTS: SimplifySettings = {
  smoothness: 1,
  optimal_placement: false,
  normal_check: true,
  preserve_topology: false,
  preserve_boundary: false,
  quality_quadric_weight: 0.001,
  boundary_quadric_weight: 0.5,
  quality_thr: 0.3,
  quality_weight: false,
};
const ADVANCED = ['optimal_placement', 'normal_check', 'preserve_topology'];
export const LABELS = { smoothness: 'Intensity' };
/** The share of the triangles that one step of the intensity takes away. */
const SHARE_PER_STEP = 0.18;
/**
 * A closed solid can't have fewer faces than a tetrahedron, so the target is not allowed below
 * this.
 */
const FEWEST_TRIANGLES = 4;
const STRONGEST = 5;
/** How far the surface may move at an intensity of 1, as a share of the object's size. */
const LARGEST_MOVE = 0.005;

/**
 * Without an index, three positions in a row form a triangle: 36 of either make 12 triangles.
 */
const countTriangles = ({ index, attributes }: BufferGeometry) => (index?.count ?? attributes['position'].count) / 3;

/** Grows without end towards the strongest, where only the number of triangles counts: 0 stands for that. */
export const findLargestMove = (intensity: number) =>
  intensity < STRONGEST ? (LARGEST_MOVE * (STRONGEST - 1) * intensity) / (STRONGEST - intensity) : 0;

/** Tells the progress of one object among several. */
function followSimplices(
  client: QEEC,
  progress: WorkProgress,
  from: number,
  to: number,
  place: number,
  amount: number,
) {
  client.onprogress = (left) => {
    // Going from 1000 to 820 triangles with 910 left gives a share of 0.5. For the second of four
    // solids, that is reported as 100 × 1.5 / 4, rounded to 38. When there is nothing to take
    // away, the share is 1, which avoids dividing by zero.
    const share = from > to ? (from - left) / (from - to) : 1;
    progress.report(Math.round((100 * (place + share)) / amount), 100);
  };
}

interface Simplified extends ToolResult {
  /** Empty when as many triangles went as were asked for. */
  shortfall: string;
}

async function compute({ targets, settings, progress }: Computation<SimplifySettings>): Promise<Simplified> {
  const { smoothness, ...options } = settings;
  const intensity = Math.abs(smoothness);
  const solids = solidsOf(targets);
  const results: { solid: SolidTarget; geometry: Geometry }[] = [];
  let [asked, removed] = [0, 0];
  for (const [place, solid] of solids.entries()) {
    const { original } = solid;
    const triangles = countTriangles(original);
    // For 1000 triangles an intensity of 1 leaves 820 and one of 5 leaves 100. A solid of 20 would
    // come down to 2 at the strongest, and is held at 4.
    const target_simplices = Math.max(FEWEST_TRIANGLES, Math.round(triangles * (1 - SHARE_PER_STEP * intensity)));
    const simplified = await withWorker(progress, new QEEC(), (client) => {
      followSimplices(client, progress, triangles, target_simplices, place, solids.length);
      // Gives 0.005 at an intensity of 1, 0.03 at 3 and 0.08 at 4. At 5 the formula would divide
      // by zero, and the result is 0.
      const largest_move = findLargestMove(intensity);
      return client.run({ geometry: original, target_simplices, largest_move, ...options });
    });
    // A solid with fewer than 4 triangles has a target above its own count; without the lower
    // bound of 0 it would reduce what was asked of the others.
    asked += Math.max(0, triangles - target_simplices);
    removed += triangles - countTriangles(simplified);
    results.push({ solid, geometry: await geometryOfTriangles(simplified, original._smoothRendering, progress) });
  }
  // Both numbers are sums over all solids. With 180 asked for, 179 removed still counts as
  // reached, while 178 produces the text.
  return {
    // Triangles go in pairs, so that one may be missing.
    shortfall: removed < asked - 1 ? text('simplify/shortfall', { asked, removed }) : '',
    // Kept apart from the computation so that the objects stay untouched until the result is
    // wanted. The new geometry has to be in place before the materials are reduced to one and
    // filled from its data.
    change() {
      for (const { solid, geometry } of results) {
        geometry._groupObject._name = solid.object.name;
        solid.object.geometry = geometry;
        solid.object.switchToSingleMaterial();
        Services.materialService.populateMaterialsFromMaterialData(solid.object);
      }
    },
  };
}

Services.addFactory('simplifyMeshService', [
  'siteLoader',
  (siteLoader) => {
    // Set before the tool exists, and so before compute can create the first QEEC.
    QEEC.WORKER_PATH = siteLoader.resolveDeploymentUrl('~currentDeployment/libs/qeec');
    const settings = new HeldSettings(DEFAULTS, { smoothness: { min: 0, max: STRONGEST, decimals: 1 } });
    // Stands in until createPanel supplies the real model, so that compute can write the shortfall
    // without checking whether there is a panel.
    let panel = { shortfall: '' };
    return createExplicitSaveTool<SimplifySettings>({
      settings,
      async compute(computation) {
        const result = await compute(computation);
        panel.shortfall = result.shortfall;
        return result;
      },
      createPanel(members) {
        const model = { ...members, ...settings.fields, isProfile: false, shortfall: '' };
        panel = model;
        return model;
      },
      tutorial: { advanced: ADVANCED },
      texts: {
        progress: 'messages/simplify/processing',
        applying: 'messages/simplify/finalizing',
        completion: 'tools/toolkit/simplifyShape/success',
        cancel: 'tools/toolkit/simplifyShape/cancel',
      },
      opened(session) {
        // A tutorial starts from the default values; otherwise the settings of the last use are
        // kept.
        if (isTutorialAtWork()) settings.reset();
        warnOfLosses(session);
      },
      completed({ tool }) {
        // An Apply without a preview closes the panel before anybody reads it there.
        if (panel.shortfall) Services.notificationsManager.info(panel.shortfall);
        const values = settings.read();
        // Counts as advanced as soon as one setting other than the intensity differs from its
        // default, for instance normal_check switched off.
        const isAdvanced = Object.entries(DEFAULTS).some(
          ([name, value]) => name !== 'smoothness' && Reflect.get(values, name) !== value,
        );
        recordToolUse(tool, { category: 'editObject', values, defaults: DEFAULTS, labels: LABELS, isAdvanced });
      },
    });
  },
]);
