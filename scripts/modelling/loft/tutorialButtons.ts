import { Services } from '../../core/services';
import { addTutorialButtons, byClick } from '../../tutorials/autoplay/buttons';

addTutorialButtons({ ...byClick('convertToSplineLOFT'), addRailLOFT: () => Services.loftService.addRail() });
