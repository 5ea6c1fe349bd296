import type { DeploymentRecord } from '../pageGlobals';

interface UpdateOffer {
  inApplication: boolean;
  severity: DeploymentRecord['updateSeverity'];
  /** Postponed too often: updating is all that is left. */
  expired: boolean;
}

const SEVERITIES = ['critical', 'important', 'normal'] as const;

function findElement(id: string): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The page has no element "${id}".`);
  return element;
}

/** Offers the new version of the editor; the page holds the texts and shows those that its classes name. */
export function askAboutUpdate({ inApplication, severity, expired }: UpdateOffer): Promise<'update' | 'later'> {
  const popup = findElement('update-popup');
  const shown = SEVERITIES.includes(severity) ? severity : 'normal';
  popup.classList.toggle('in-app', inApplication);
  popup.classList.toggle('expired-update', expired);
  for (const each of SEVERITIES) popup.classList.toggle(`${each}-update`, each === shown);

  return new Promise((resolve) => {
    const unbind = new AbortController();
    const answer = (choice: 'update' | 'later') => () => {
      unbind.abort();
      popup.hidden = true;
      resolve(choice);
    };
    findElement('update-now').addEventListener('click', answer('update'), unbind);
    findElement('update-later').addEventListener('click', answer('later'), unbind);
    document.body.classList.remove('app-core-loading');
    popup.hidden = false;
  });
}
