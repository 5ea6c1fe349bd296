import { Services } from '../core/services';
import type { BoundView } from '../ui/templatesManager';

/** Binds an element to the model that the function in "data-source" makes, anew on every "model-changed". */
Services.behaviorsManager.registerBehavior('dataModel', {
  dependencies: ['codeService', 'templatesManager'],
  attach(element, code, templates, context) {
    const { source } = element.dataset;
    if (!source) {
      globalThis.reportAppWarning('data-source attribute is missing on dataModel behavior');
      return;
    }
    const modelFactory = code.resolveFunction<object>(source);
    let boundView: BoundView | undefined;
    const unbind = () => {
      boundView?.unbind();
      boundView = undefined;
      element.classList.remove('data-bound');
    };
    const rebind = () => {
      unbind();
      boundView = templates.bindMarkup(element, modelFactory());
      element.classList.add('data-bound');
    };
    Object.defineProperty(context, 'boundView', { get: () => boundView, configurable: true });
    Object.assign(context, { modelFactory, unbind, rebind });
    element.addEventListener('model-changed', rebind);
    rebind();
  },
});
