import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import type { RegionPickingModeName } from '../../tools/regionPickingModes';

const DETAILS: Partial<Record<string, 'face' | 'edge' | 'vertex'>> = {
  findFace: 'face',
  findEdge: 'edge',
  findVertex: 'vertex',
};

/** Nothing for a mode without loops. */
export function loopServiceOf(mode: RegionPickingModeName | 'none') {
  const detail = DETAILS[mode];
  return detail && Services[`${detail}SelectionService`];
}

/** Writes the two clicks of a loop into the tutorial that is being recorded. */
export function recordLoopClicks(mode: RegionPickingModeName, isLoop: boolean, picks: readonly number[]): void {
  const { tutorialRecordService: recorder, threejsService } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const [uuid] = threejsService.getSelectedObjectUUIDs();
  const detailType = DETAILS[mode] ?? 'vertex';
  const [kind, name] = isLoop ? ['loop', 'Loop Selection'] : ['ring', 'Ring Selection'];
  for (const id of picks) {
    const data = { detailType, [`${detailType}Id`]: id };
    const purpose = `select ${kind} from the object`;
    recorder.recordMouseClickOnDetail(`${kind}Selection`, name, 'regionSelection', uuid, detailType, data, purpose);
  }
  recorder.refreshCurrentSelectionMap();
}

/** Makes the click that the step of a playing tutorial asks for. */
export async function playLoopClick(): Promise<void> {
  const { tutorialModeService: player, threejsService, regionSelectionService, edgeSelectionService: edges } = Services;
  const data = player.getMouseClickAdditionalData();
  const [object] = threejsService.getSelectedObjects();
  if (!data || !object) return;
  const detailType = String(data.detailType);
  const id = Number(data[`${detailType}Id`]);
  const picksRings = regionSelectionService.getActivePickingMode()?.getParameters().ringSelection;
  if (detailType === 'vertex') await Services.vertexSelectionService.loopSelectionPick(object, id);
  else if (detailType === 'edge')
    await (picksRings ? edges.ringSelectionPick(object, id) : edges.loopSelectionPick(object, id, 'edge'));
  else if (isMesh(object)) await Services.faceSelectionService.loopSelectionPick(object, id);
  player.validateMouseClickOnDetail(detailType, id);
}
