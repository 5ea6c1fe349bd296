import { createRoot } from 'react-dom/client';
import { App } from './screens/app';
import { followAddress } from './state/router';

globalThis.deployment_id = new URL(import.meta.url).pathname.split('/').at(-2) ?? '';
// Placements of an older form.
localStorage.removeItem('Slicer3.Objects');

const container = document.body.appendChild(Object.assign(document.createElement('div'), { className: 'app' }));
const root = createRoot(container);
const show = () => root.render(<App route={followAddress()} />);
window.addEventListener('hashchange', show);
show();
