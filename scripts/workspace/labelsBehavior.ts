import { Services } from '../core/services';
import { findInput, LabelBox, shareFocus } from './labelBox';

/** Two fields over the view, into which the user types what the tool in use measures. */
Services.behaviorsManager.registerBehavior('labelsBehavior', {
  dependencies: ['measurementLabelsService', 'hotKeysService', 'drawingService', 'drawingLabelFields'],
  attach(container, labels, hotKeys, drawing, drawingFields) {
    const refocus = () => {
      const enabled = boxes.filter((box) => box.isEnabled());
      (enabled.find(({ isFocused }) => isFocused) ?? enabled[0])?.focus();
    };
    const first = new LabelBox(
      'measurementLabel1',
      findInput(container, 'measurementsLabel1input'),
      refocus,
      labels.label1ValueChange,
    );
    const second = new LabelBox(
      'measurementLabel2',
      findInput(container, 'measurementsLabel2input'),
      refocus,
      labels.label2ValueChange,
    );
    const boxes = [first, second];
    first.isFocused = true;
    shareFocus(boxes);
    const tooltips = drawing.getLabelsTooltips();
    Services.templatesManager.bindMarkup(container, {
      tooltips,
      label1: first.view,
      label2: second.view,
      drawing: drawingFields.attach(container),
    });
    labels.populateLabel1Controls(first);
    labels.populateLabel2Controls(second);

    hotKeys.subscribeForCustomButtonDown((event, key) => {
      if (key !== 'tab' || !boxes.some((box) => box.isEnabled())) return;
      event.preventDefault();
      const focused = first.isFocused ? first : second;
      const other = focused === first ? second : first;
      (other.isEnabled() ? other : focused).focus();
    });
  },
});
