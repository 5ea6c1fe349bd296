/*
 * Offers three plane and profile commands to tutorials as buttons, each looking up its service
 * only when run.
 */
import { Services } from '../core/services';
import { addTutorialButtons } from '../tutorials/autoplay/buttons';

addTutorialButtons({
  createNewProfile: () => Services.drawingToolsService.createNewProfile(),
  setPlaneFromPoints3d: () => Services.drawingToolsService.setPlaneFromPoints(),
  setPlaneFromPointsBasic: () => Services.basicDrawingToolsService.setPlaneFromPoints(),
});
