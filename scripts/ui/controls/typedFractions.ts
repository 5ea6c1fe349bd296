import { refuseFractions } from '../../../shared/typedFractions';
import { warn } from '../../core/texts';

refuseFractions(document, () => warn('messages/fractionTyped'));
