import { Corvane } from '../../core/root';
import './behaviorsManager';

/** The notice that a postponed update waits; its markup comes into the page as it is stored. */
Corvane.BehaviorsManager.registerBehavior('updateEditorBehavior', {
  dependencies: ['siteLoader', 'templatesManager'],
  attach(notice, siteLoader, templates, context) {
    context['view'] = templates.bindMarkup(notice, {});
    const leave = () => {
      Corvane.BehaviorsManager.detachBehavior(notice, 'updateEditorBehavior');
      notice.remove();
    };
    notice.querySelector('.update-now')?.addEventListener('click', () => {
      leave();
      void siteLoader.tryInitiatePostponedUpdate(true);
    });
    notice.querySelector('.remind-later')?.addEventListener('click', leave);
  },
  detach(_notice, _siteLoader, _templates, context) {
    (context['view'] as { unbind(): void } | undefined)?.unbind();
  },
});
