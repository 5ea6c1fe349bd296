import { Services } from '../../core/services';
import { reasonOf } from '../../core/texts';
import { dismissQuietly, openCustomDialog } from './customDialog';
import type { EnvironmentFaces } from './dialogsHelper';
import { checkImageFile, chooseImageFile, loadImage, readAsDataUrl } from './imageFiles';
import type { ModalHandle } from './modalsProvider';

const FACES = ['top', 'bottom', 'front', 'back', 'left', 'right'] as const;
type Face = (typeof FACES)[number];
type Images = Record<Face, string>;

const DROP_AREA = '.environment-modal-cube';
const DRAGGED_OVER = 'is-dragover';

const isFace = (name: string | null | undefined): name is Face => FACES.includes(name as Face);

function faceOf(event: Event): Face | undefined {
  const element = event.target instanceof Element ? event.target.closest('[name]') : null;
  const name = element?.getAttribute('name');
  return isFace(name) ? name : undefined;
}

/** All faces are as large as the first picture loaded. */
function makeFaceLoader(images: Images): (face: Face, file: File) => Promise<void> {
  let side = 0;
  return async (face, file) => {
    if (!checkImageFile(file)) return;
    const image = await loadImage(await readAsDataUrl(file));
    side ||= Math.max(image.naturalWidth, image.naturalHeight);
    const canvas = document.createElement('canvas');
    canvas.width = side;
    canvas.height = side;
    canvas.getContext('2d')?.drawImage(image, 0, 0, side, side);
    images[face] = canvas.toDataURL(file.type);
  };
}

/** Files may be dropped on a face; the one below the pointer is marked. */
function acceptDrops(modal: ModalHandle, load: (face: Face, file: File) => void): void {
  const unmark = () => {
    for (const marked of document.querySelectorAll(`.${DRAGGED_OVER}`)) marked.classList.remove(DRAGGED_OVER);
  };
  const onDrag = (event: DragEvent) => {
    const area = event.target instanceof Element ? event.target.closest(DROP_AREA) : null;
    if (!area) return;
    event.preventDefault();
    event.stopPropagation();
    unmark();
    const face = faceOf(event);
    if (event.type === 'dragover' && face) document.getElementById(`${face}-cube`)?.classList.add(DRAGGED_OVER);
    const file = event.dataTransfer?.files[0];
    if (event.type === 'drop' && face && file) load(face, file);
  };
  const names = ['dragover', 'dragleave', 'dragend', 'drop'] as const;
  const stop = () => {
    for (const name of names) document.removeEventListener(name, onDrag, true);
  };
  modal.opened.then(() => {
    for (const name of names) document.addEventListener(name, onDrag, true);
  });
  modal.result.then(stop, stop);
}

export async function openCustomEnvironmentMapsDialog(): Promise<
  { apply: false } | ({ apply: true } & EnvironmentFaces)
> {
  const images: Images = { top: '', bottom: '', front: '', back: '', left: '', right: '' };
  const loadFace = makeFaceLoader(images);
  const load = (face: Face, file: File) => {
    loadFace(face, file).catch((error) => Services.notificationsManager.error(reasonOf(error)));
  };
  const modal = openCustomDialog({
    modalId: 'custom-environment-modal',
    backdrop: false,
    keyboard: false,
    templateUrl: '~currentDeployment/modules/material/templates/custom-environment-modal.html',
    model: {
      images,
      async selectFile(event: Event) {
        const face = faceOf(event);
        const file = face && (await chooseImageFile());
        if (face && file) load(face, file);
      },
      save() {
        if (FACES.every((face) => images[face])) dismissQuietly(modal, true);
        else Services.notificationsManager.warning('Please select all images');
      },
      closePopup: () => dismissQuietly(modal, false),
    },
  });
  acceptDrops(modal, load);
  const { result } = await modal.result;
  return result === true ? { apply: true, ...images } : { apply: false };
}
