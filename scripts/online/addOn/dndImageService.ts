import { Services } from '../../core/services';
import { offerForDragging, stopOffering } from '../../ui/controls/dragToScene';

/** What an image shows, and the object that it drops. */
interface ImageScope {
  imageSrc: string;
  data: unknown;
}

/** Images outside the editor's panels that can be dragged onto the scene. */
interface DndImageService {
  create(callback: (id: string) => void): void;
  update(id: string, values: Partial<ImageScope>): void;
  destroy(id: string): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    dndImageService: DndImageService;
  }
}

interface DragImage {
  id: string;
  scope: ImageScope;
  element: HTMLImageElement;
}

Services.addFactory('dndImageService', (): DndImageService => {
  let images: DragImage[] = [];
  return {
    create(callback) {
      const id = crypto.randomUUID();
      const scope: ImageScope = { imageSrc: '', data: undefined };
      const element = Object.assign(document.createElement('img'), { id, alt: '' });
      element.setAttribute('rv-src', 'imageSrc');
      Services.templatesManager.bindMarkup(element, scope);
      // The drop reads what the scope holds by then.
      offerForDragging(element, { type: 'serialized', dragToScene: scope });
      document.body.append(element);
      images.push({ id, scope, element });
      callback(id);
    },
    update(id, values) {
      const image = images.findLast((one) => one.id === id);
      if (image) Object.assign(image.scope, values);
    },
    destroy(id) {
      for (const { element } of images.filter((one) => one.id === id)) {
        stopOffering(element);
        element.remove();
      }
      images = images.filter((one) => one.id !== id);
    },
  };
});
