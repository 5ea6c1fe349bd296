import type { PageReport } from './pageScripts';

/** Labels per menu; an empty one is a separator. */
export type ShownMenus = { label: string; items: string[] }[];

/** Runs beside the page: lays the menu over its top edge, or takes an open one away. */
export function toggleMenu(world: string, menus: ShownMenus, styles: string): void {
  const id = `${world}-menu`;
  const open = document.getElementById(id);
  if (open) {
    open.remove();
    return;
  }

  const before = document.activeElement;
  const host = document.createElement('div');
  host.id = id;
  const root = host.attachShadow({ mode: 'closed' });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  root.adoptedStyleSheets = [sheet];
  const close = () => {
    host.remove();
    if (before instanceof HTMLElement) before.focus();
  };
  const run = (menu: number, item: number) => {
    close();
    const report: PageReport = { kind: 'command', menu, item };
    const send: unknown = Reflect.get(globalThis, `${world}Binding`);
    if (typeof send === 'function') send(JSON.stringify(report));
  };
  const createButton = (label: string, act: () => void) => {
    const button = document.createElement('button');
    button.textContent = label;
    button.addEventListener('click', act);
    return button;
  };

  const bar = document.createElement('nav');
  // The words of a higher header would show below the bar, cut in half.
  const header = document.elementsFromPoint(innerWidth / 2, 0).find((element) => element.matches('header'));
  if (header) bar.style.minHeight = `${header.getBoundingClientRect().bottom}px`;
  const groups = menus.map(({ label, items }, menu) => {
    const group = document.createElement('div');
    const list = document.createElement('div');
    list.className = 'items';
    list.append(
      ...items.map((text, item) => (text ? createButton(text, () => run(menu, item)) : document.createElement('hr'))),
    );
    const title = createButton(label, () => show(menu));
    title.addEventListener('pointerenter', () => {
      if (groups.some(({ classList }) => classList.contains('is-open'))) show(menu);
    });
    group.append(title, list);
    return group;
  });
  const show = (index: number) => {
    for (const [other, group] of groups.entries()) group.classList.toggle('is-open', other === index);
    groups[index]?.querySelector('button')?.focus();
  };
  const step = (buttons: HTMLElement[], by: number) => {
    const { activeElement } = root;
    const current = activeElement instanceof HTMLElement ? buttons.indexOf(activeElement) : -1;
    buttons.at((current + by + buttons.length) % buttons.length)?.focus();
  };

  host.addEventListener('keydown', (event) => {
    // The page's own hot keys rest while its menu is open.
    event.stopPropagation();
    const current = groups.findIndex((group) => group.contains(root.activeElement));
    if (event.key === 'Escape' || event.key === 'F10') close();
    else if (event.key === 'ArrowRight') show((current + 1) % groups.length);
    else if (event.key === 'ArrowLeft') show((current + groups.length - 1) % groups.length);
    else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      if (!groups[current]?.classList.contains('is-open')) show(current);
      step([...(groups[current]?.querySelectorAll('button') ?? [])], event.key === 'ArrowDown' ? 1 : -1);
    } else return;
    event.preventDefault();
  });
  host.addEventListener('pointerdown', (event) => {
    event.stopPropagation();
    if (event.composedPath()[0] === host) close();
  });
  host.addEventListener('click', (event) => event.stopPropagation());
  bar.append(...groups);
  root.append(bar);
  document.body.append(host);
  groups[0]?.querySelector('button')?.focus();
}
