import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({ mirrorDrawPlane: () => Services.mirrorService.mirrorDrawPlane() });
