import { refuseCalculations } from '../../../shared/typedNumbers';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';

refuseCalculations(
  document,
  () => warn('messages/calculationTyped'),
  // Sheets of paper are measured in millimetres everywhere.
  ({ dataset }) => (dataset['units'] === 'mm' ? 'mm' : Services.mainService.getUnits()),
);
