import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({ setPlaneFromPointsCut: () => Services.cutWithPlaneService.setPlaneFromPoints() });
