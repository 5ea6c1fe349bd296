import { Services } from '../core/services';
import type { BoundView } from '../ui/templatesManager';

/** A model that follows something may do so only while it is on the screen. */
interface ShownModel {
  afterShown?(): void;
  beforeHide?(): void;
}

/** Binds an element to the model that the function in "data-source" makes, anew on every "model-changed". */
Services.behaviorsManager.registerBehavior('dataModel', {
  dependencies: ['codeService', 'templatesManager'],
  attach(element, code, templates, context) {
    const { source } = element.dataset;
    if (!source) {
      globalThis.reportAppWarning('data-source attribute is missing on dataModel behavior');
      return;
    }
    const modelFactory = code.resolveFunction<ShownModel>(source);
    let boundView: BoundView | undefined;
    let model: ShownModel | undefined;
    const unbind = () => {
      model?.beforeHide?.();
      boundView?.unbind();
      model = undefined;
      boundView = undefined;
      element.classList.remove('data-bound');
    };
    const rebind = () => {
      unbind();
      model = modelFactory();
      boundView = templates.bindMarkup(element, model);
      model.afterShown?.();
      element.classList.add('data-bound');
    };
    Object.defineProperty(context, 'boundView', { get: () => boundView, configurable: true });
    Object.assign(context, { modelFactory, unbind, rebind });
    element.addEventListener('model-changed', rebind);
    rebind();
  },
});
