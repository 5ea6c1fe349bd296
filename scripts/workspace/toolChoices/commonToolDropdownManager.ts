import { Services } from '../../core/services';
import type { ToolChoice } from '../../ui/toolbars/definitions';
import { LastChoice } from './lastChoice';

/** The ways to give objects their place, under one button. */
interface CommonToolDropdownManager {
  getPositionOption(): { generatorOptions: ToolChoice[] };
}

declare module '../../core/services' {
  interface ServiceMap {
    commonToolDropdownManager: CommonToolDropdownManager;
  }
}

Services.addFactory('commonToolDropdownManager', (): CommonToolDropdownManager => {
  const choice = new LastChoice('commonToolDropdownManager', {
    move: 'transformationMove',
    centerObject: 'transformationCenter',
    align: 'align',
  });
  return { getPositionOption: () => ({ generatorOptions: choice.list() }) };
});
