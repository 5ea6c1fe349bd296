/*
 * Registers a template manager that accepts subscriptions without keeping them, so a subscriber is
 * not called back.
 */
import { Services } from '../core/services';
import type { TemplatesManager } from '../ui/templatesManager';
import { standIn } from './standIn';

Services.addFactory('templatesManager', () =>
  standIn<TemplatesManager>('templatesManager', { subscribeForTemplate: () => {} }),
);
