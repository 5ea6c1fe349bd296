import express, { Router } from 'express';
import type { User } from './accounts';
import { type MailSettings, readOutsideSettings } from './outsideSettings';
import { createUserCheck } from './userCheck';

const PATIENCE = 30_000;

function makeForm({ apiKey, senderMailAddress }: MailSettings, subject: string, html: string, to: readonly string[]) {
  const form = new URLSearchParams({
    key: apiKey,
    'message[html]': html,
    'message[subject]': subject,
    'message[from_email]': senderMailAddress,
    'message[from_name]': 'Corvane',
  });
  for (const [place, email] of to.entries()) {
    form.set(`message[to][${place}][email]`, email);
    form.set(`message[to][${place}][name]`, 'Corvane');
    form.set(`message[to][${place}][type]`, 'to');
  }
  return form;
}

/** Sends the editor's mail. The key and the addresses never leave the server; without settings nothing is sent. */
export function createMail(dataFolder: string, findUser: (token: string) => Promise<User | undefined>): Router {
  const router = Router();
  router.post('/mail', createUserCheck(findUser), express.json({ limit: '1mb' }), async ({ body }, response) => {
    const { mail } = await readOutsideSettings(dataFolder);
    const { subject, html, receiver } = body ?? {};
    if (typeof subject !== 'string' || typeof html !== 'string') {
      throw Object.assign(new Error('A message needs a subject and a text.'), { status: 400 });
    }
    if (!mail) return void response.sendStatus(204);
    // Otherwise anybody with an account could write to anybody in the maker's name: nobody has checked whose address an
    // account names.
    if (receiver && !mail.receiverMailAddress.includes(receiver)) {
      throw Object.assign(new Error('Mail goes to the maker only.'), { status: 403 });
    }
    const to = mail.receiverMailAddress.map((address) => receiver || address);
    const request = { method: 'POST', body: makeForm(mail, subject, html, to), redirect: 'error' } as const;
    await fetch(mail.url, { ...request, signal: AbortSignal.timeout(PATIENCE) }).catch(() => {});
    response.sendStatus(204);
  });
  return router;
}
