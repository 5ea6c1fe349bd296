import type { AddDetails } from '../../../kernel/details/addDetails';
import type { DetailHit, DetailHits, FurtherHits } from '../../../kernel/details/contracts';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import type {
  InteractionExecutionContext,
  InteractionFilterContext,
  PointerLike,
} from '../../scene/interactionService';
import { holdPointer } from '../../transform/heldPointer';

const cast = (event: PointerLike, targets: Parameters<typeof Services.threejsService.getIntersects>[1]) =>
  Services.threejsService.getIntersects(event, targets, false) as DetailHit[];

const listVisible = () => Services.threejsService.getAllRealObjects(({ visible }) => visible);

/** Turns what the pointer does in the view into calls of the controller. What it misses turns the view. */
export function attachDetailsPointer(
  details: AddDetails,
  object: SceneObject,
  guides: SceneObject,
  isReady: () => boolean,
  pressed: () => void,
): () => void {
  const targetsOf: Record<FurtherHits, () => Parameters<typeof cast>[1]> = {
    guides: () => guides,
    profiles: () => listVisible().filter((one) => !isMesh(one)),
    vertexPoints: () => Services.mainService.getTransformations()._vertexPoints,
    allObjects: listVisible,
  };
  const findHits = (event: PointerLike): DetailHits => ({
    object: cast(event, object),
    ...Object.fromEntries(details.furtherHits.map((name) => [name, cast(event, targetsOf[name]())])),
  });
  const findDragHits = (event: PointerLike): DetailHits =>
    details.dragSurface ? { object: cast(event, details.dragSurface) } : findHits(event);
  const isMissed = (hits: DetailHits) => Object.values(hits).every((list) => !list || list.length === 0);

  function press(event: PointerLike, context: InteractionFilterContext): void {
    const hits = isReady() ? findHits(event) : { object: [] };
    if (isMissed(hits)) {
      context.invokeLayerFilter('CAMERA', 'mousedown', event, true);
      return;
    }
    const letGo = holdPointer(event);
    const end = (context: InteractionExecutionContext) => {
      context.completeInteractionAndDetachHandler();
      context.skipLayersFlow();
      letGo();
    };
    pressed();
    details.press(hits);
    context.startInteractionWithPreparedHandlerUsingEvent(event, 'addDetailsService', {
      mousemove(event, context) {
        context.skipLayersFlow();
        details.drag(findDragHits(event));
      },
      mouseup(event, context) {
        end(context);
        void details.release(findDragHits(event));
      },
      mouseout(_, context) {
        end(context);
        details.resetData();
      },
    });
  }

  return Services.interactionService.attachToolFilters({
    mousedown: press,
    mousemove: (event) => {
      if (isReady()) details.hover(findHits(event));
    },
    mouseout: () => details.hover({ object: [] }),
  });
}
