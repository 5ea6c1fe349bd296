import { addTutorialButtons, byClick } from '../../tutorials/autoplay/buttons';

addTutorialButtons(byClick('dynamicApply'));
