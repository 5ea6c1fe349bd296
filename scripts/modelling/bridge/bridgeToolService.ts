import { Loft } from '../../../kernel/algorithms/bridge/loft';
import type { Mesh as SceneMesh } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Mesh } from '../../../kernel/geometry/mesh';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { RegionSelectionIds } from '../../history/capturedValues';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
  type ToolSession,
} from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import { isTutorialPlaying, listSelectedInTutorialOrder } from '../../tools/tutorialGate';
import { describeStart } from '../../tools/tutorialSettings';
import { SegmentList } from '../segments/segmentList';
import { SegmentSettings } from '../segments/segmentSettings';
import { findInnerFaces, hasGap, isUsedUp, mergeBridge, takeBridged } from './meshBridge';

const DEFAULTS = {
  linear: true,
  smoothness: 32,
  closeShape: false,
  fillFirst: true,
  fillLast: true,
  addAsGroup: false,
  removeInnerFaces: true,
};
type BridgeSettings = typeof DEFAULTS & Record<string, unknown>;

interface BridgeToolService extends ExplicitSaveTool<BridgeSettings> {
  /** Empty while the tool is not open. */
  getSegments(): readonly { _ID: number; name: string }[];
  getSegmentIndices(): readonly number[];
}

declare module '../../core/services' {
  interface ServiceMap {
    /** Joins outlines, or openings of one solid, by a surface. */
    bridgeToolService: BridgeToolService;
  }
}

const ROTATION = 'rotation';

/** What a use of the tool works with. */
interface Use {
  /** The one selected solid, which the bridge becomes a part of. */
  solid: SceneMesh | undefined;
  innerFaces: number[];
  region: RegionSelectionIds | undefined;
  uuids: string[];
}

Services.addFactory('bridgeToolService', (): BridgeToolService => {
  const general = new HeldSettings<BridgeSettings>(DEFAULTS, { smoothness: { min: 1, max: 64 } });
  const settings = new SegmentSettings(general);
  const loft = new Loft();
  let use: Use | undefined;
  let list: SegmentList | undefined;

  function prepareLoft(values: BridgeSettings): void {
    const { linear, smoothness, closeShape, fillFirst, fillLast, addAsGroup, removeInnerFaces } = values;
    const closesPart = addAsGroup && !removeInnerFaces;
    loft.setParameters({
      smoothness,
      useCTC: linear,
      closeLoft: closeShape,
      fillFirst: loft._bridging ? closesPart : fillFirst,
      fillLast: loft._bridging ? closesPart : fillLast,
    });
    for (const segment of loft.getSegments())
      segment._rotation = Number(values[`segment_${segment._ID}_${ROTATION}`] ?? 0);
  }

  async function compute({ settings: values, progress }: Computation<BridgeSettings>): Promise<ToolResult | undefined> {
    const order = list?.order ?? [];
    if (!use || order.length < 2) {
      warn('tools/utilities/bridgeNoSegments');
      return undefined;
    }
    prepareLoft(values);
    loft.cutSegments(order);
    const geometry = loft.unevenAmountOfVertices() ? undefined : loft.createGeometry();
    if (!geometry?.getFaceAmount()) {
      warn('tools/utilities/bridgeFailed');
      return undefined;
    }
    const { solid, innerFaces } = use;
    if (solid) {
      const bridged = await mergeBridge(solid, geometry, innerFaces, values, progress);
      if (isUsedUp(solid, bridged)) {
        warn('tools/utilities/bridgeLeavesNothing');
        return undefined;
      }
      const isTurned = loft.getSegments().some(({ _rotation }) => _rotation !== 0);
      if (isTurned && !values.addAsGroup && hasGap(solid, bridged)) warn('tools/utilities/bridgeLeavesGap');
      // The solid itself takes the result: nothing new enters the scene.
      return { added: [bridged], hidden: [solid], adding: { skipSnap: true }, finish: async () => [] };
    }
    const mesh = new Mesh(geometry, []);
    Services.materialService.populateMaterialsFromMaterialData(mesh);
    await rebuildFromTopology(geometry, mesh.getMaterialParameters());
    mesh.renderOrder = 0.7;
    return { added: [mesh], adding: { hasEdges: true } };
  }

  function record({ tool }: ToolSession<BridgeSettings>): void {
    const { tutorialRecordService: recorder } = Services;
    if (!use || !recorder.getTutorialRecordingStatus()) return;
    recorder.recordBridgeChanged(
      ...describeStart(tool),
      use.solid ? 'editObject' : 'objectCreate',
      general.read(),
      DEFAULTS,
      undefined,
      loft.getSegments(),
      list?.order ?? [],
      use.uuids,
      use.region ?? null,
    );
  }

  const service = createExplicitSaveTool<BridgeSettings>({
    objects: () => {
      if (isTutorialPlaying()) Services.tutorialService.prepareRegionSelectionForTutorial();
      return listSelectedInTutorialOrder();
    },
    bakes: true,
    settings,
    compute,
    createPanel(members, session) {
      list?.close();
      list = new SegmentList({
        linesOf: (segment) => {
          const { _vertices3D: points = [], _open } = loft.getSegments()[segment] ?? {};
          return points.flatMap((point, at) => (at === 0 && _open ? [] : [points.at(at - 1) ?? point, point]));
        },
        orderChanged: () => void session.picksChanged(),
      });
      list.show(
        loft.getSegments().map(({ _ID, name }) => ({
          id: _ID,
          name,
          warning: false,
          setting: settings.ofSegment(_ID, ROTATION),
        })),
      );
      void session.preview();
      return Object.assign(list.model, {
        ...members,
        ...general.fields,
        showFillSettings: !loft._bridging,
        showCloseSetting: !loft._bridging && loft.getSegmentAmount() > 2,
        showGroupSettings: !!use?.solid,
        showRemoveInnerFaces: (use?.innerFaces.length ?? 0) > 0,
      });
    },
    tutorial: { mark: () => list?.markForTutorial() },
    texts: {
      progress: 'messages/bridge/processing',
      applying: 'messages/bridge/finalizing',
      cancel: 'messages/bridge/canceled',
      noResult: 'tools/utilities/bridgeNoPreview',
    },
    opened({ targets }) {
      general.reset();
      const objects = targets.map(({ object }) => object);
      const region = targets.find((target) => target.region)?.region;
      loft.init(objects, Services.mainService.getTransformations()._regionParameters);
      settings.startSegments(loft.getSegmentAmount(), ROTATION, 0, { min: -180, max: 180, unit: '°' });
      const [solid] = objects.length === 1 ? objects.filter(isMesh) : [];
      const innerFaces = solid ? findInnerFaces(solid, region) : [];
      use = { solid, innerFaces, region, uuids: objects.map(({ uuid }) => uuid) };
    },
    completing(_undoUsage, { result }) {
      const [bridged] = result?.added ?? [];
      if (!use?.solid || !(bridged instanceof Mesh)) return;
      takeBridged(use.solid, bridged);
      if (general.read().addAsGroup)
        use.solid.name = Services.objectInitializationService.generateObjectNameByType('group');
    },
    completed: record,
    closed() {
      list?.close();
      list = undefined;
      use = undefined;
    },
  });

  return {
    ...service,
    getSegments: () => (use ? loft.getSegments() : []),
    getSegmentIndices: () => list?.order ?? [],
  };
});
