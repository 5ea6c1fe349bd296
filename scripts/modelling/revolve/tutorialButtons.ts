import { Services } from '../../core/services';
import { addTutorialButtons, byClick } from '../../tutorials/autoplay/buttons';

addTutorialButtons({
  ...byClick('backToSettings'),
  revolveAroundEdge: () => Services.revolveService.revolveAroundEdge(),
});
