import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';

const LICENCES_PAGE = 'https://www.myminifactory.com/pages/object-licensing';
const PLACE_HOLDER = 'img/image-place-holder.png';

/** A model of the marketplace, as far as its picture needs it. */
export interface MarketplaceObject {
  images?: readonly { is_primary?: boolean; thumbnail?: { url?: string } }[];
  files?: { items?: readonly { thumbnail_url?: string }[] };
}

interface MarketplaceLicence {
  CommercialUse?: unknown;
  Exclusivity?: unknown;
  Remix?: unknown;
}

function findPicture(object: MarketplaceObject | undefined): string {
  const images = object?.images ?? [];
  const image = images.find((one) => one.is_primary) ?? images[0];
  const address = image ? image.thumbnail?.url : object?.files?.items?.[0]?.thumbnail_url;
  return address || Services.siteLoader.resolveDeploymentUrl(PLACE_HOLDER);
}

registerBinder<MarketplaceObject | undefined>('mmfobject-avatar', (element, bound) => {
  const object = bound ?? Services.uiHelper.getElementData<MarketplaceObject>(element, 'object');
  element.style.backgroundImage = `url(${JSON.stringify(findPicture(object))})`;
});

registerBinder<MarketplaceObject | undefined>('minifactory-thumbnail', (element, object) => {
  if (element instanceof HTMLImageElement) element.src = findPicture(object);
});

const LICENCES: { kind: string; applies(licence: MarketplaceLicence): boolean; title: string }[] = [
  { kind: 'mention', applies: () => true, title: 'Please credit the designer when sharing this object' },
  { kind: 'download', applies: () => true, title: 'Download, 3D print, share, maintain license' },
  {
    kind: 'commercial-use',
    applies: ({ CommercialUse }) => CommercialUse === 0 || CommercialUse === false,
    title: 'Do not make money off this object or use commercially',
  },
  {
    kind: 'exclusive',
    applies: ({ Exclusivity }) => Boolean(Exclusivity),
    title:
      'This design is hosted exclusively on the MyMiniFactory platform and designer do not wish it to be on any other website.',
  },
  { kind: 'remix', applies: ({ Remix }) => Boolean(Remix), title: 'You can remix this object.' },
  { kind: 'no-remix', applies: ({ Remix }) => !Remix, title: 'You cannot remix this object.' },
];

registerBinder<MarketplaceLicence | undefined>('user-license', (element, licence) => {
  element.hidden = !licence;
  if (!licence) return;
  const icons = LICENCES.filter(({ applies }) => applies(licence)).map(({ kind, title }) => {
    const link = document.createElement('a');
    link.className = 'mmf-link';
    link.href = LICENCES_PAGE;
    link.target = '_blank';
    link.rel = 'noopener';
    const icon = document.createElement('i');
    icon.className = `mmf-license-icon mmf-license-icon-${kind} crv-icon-licence-${kind}`;
    icon.title = title;
    link.append(icon);
    return link;
  });
  element.replaceChildren(...icons);
});
