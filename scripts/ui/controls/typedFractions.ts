import { refuseFractions } from '../../../kernel/base/typedFractions';
import { warn } from '../../core/texts';

refuseFractions(document, () => warn('messages/fractionTyped'));
