import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({
  setFollowPathOrigin: () => Services.followPathService.setFollowPathOrigin(),
  followPathDrawPlane: () => Services.followPathService.followPathDrawPlane(),
});
