import { refuseCalculations } from '../../../shared/typedNumbers';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';

refuseCalculations(
  document,
  () => warn('messages/calculationTyped'),
  () => Services.mainService.getUnits(),
);
