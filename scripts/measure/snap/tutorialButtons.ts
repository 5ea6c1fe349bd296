import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({ snapManualOrigin: () => Services.snapToolService.turnOnManualGizmoPosition() });
