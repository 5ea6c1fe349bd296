import path from 'node:path';
import express, { type ErrorRequestHandler, type Request, Router } from 'express';
import { Accounts } from './accounts';
import { refuseForeigners } from './border';
import { createContentService } from './content/contentApi';
import { createHdriSite } from './hdriSite';
import { createHelp } from './help';
import { createMail } from './mail';
import { createMarketplace } from './marketplace';
import { createNotifications } from './notifications';
import { createPageTheme } from './pageTheme';
import { createReports } from './reports';
import { type SecurityRecord, Sessions } from './sessions';
import { SharedItems } from './sharing/sharedItems';
import { createSharedPages } from './sharing/sharedPages';
import { createSharing } from './sharing/sharingApi';
import { createSignIn } from './signIn';
import { createUsage } from './usage';
import { createWebsite } from './website';

interface ServicesOptions {
  /** Where accounts, sessions and reports are kept. */
  dataFolder: string;
  port: number;
  /** The site whose environment maps may be fetched through these services; their own, if none is named. */
  hdriSiteUrl?: string;
  /** The editor runs under the same address. */
  hasEditor?: boolean;
}

interface MakersServices {
  router: Router;
  findSecurity(request: Request): Promise<SecurityRecord | undefined>;
}

/** Broken JSON gives 400 and a large body 413, as the parser marks them; the rest is ours. */
const answerFailure: ErrorRequestHandler = (error, request, response, next) => {
  if (response.headersSent) return next(error);
  const status = error.status ?? 500;
  if (status >= 500) console.error(`${request.method} ${request.path} failed:`, error);
  response.status(status).json({ message: status < 500 ? error.message : 'The request failed. Please try again.' });
};

/** The maker's web services, small and real: accounts, sign-in and what the editor asks for. */
export function createServices({ dataFolder, port, hdriSiteUrl, hasEditor = false }: ServicesOptions): MakersServices {
  const accounts = new Accounts(dataFolder);
  const sessions = new Sessions(dataFolder, accounts);
  const signIn = createSignIn(accounts, sessions, port);
  const content = createContentService({
    findFolder: (accountId) => path.join(dataFolder, 'content', accountId),
    findAccount: async (token) => (await sessions.find(token))?.user,
  });
  const sharedItems = new SharedItems(dataFolder);
  const findUser = async (token: string) => (await sessions.find(token))?.user;
  const router = Router();
  router.use(refuseForeigners(port, hasEditor));
  router.use(createHdriSite(hdriSiteUrl ?? `http://localhost:${port}`));
  router.use('/auth', express.json(), signIn.router);
  router.use('/api/editor/usage', createUsage(dataFolder));
  router.use('/api/editor', createReports(dataFolder), createHelp(), createSharing(sharedItems, findUser));
  router.use('/api/editor', createNotifications(dataFolder, findUser), createMail(dataFolder, findUser));
  router.use('/api/editor', createMarketplace(dataFolder, findUser));
  router.use(createPageTheme());
  // The link brings the installed program to the front, or starts it.
  const editorUrl = hasEditor ? '/app/' : 'corvane://local';
  if (!hasEditor) router.get('/app', (_request, response) => response.redirect(editorUrl));
  router.use(createSharedPages(sharedItems, editorUrl, async (request) => (await signIn.findSecurity(request))?.user));
  router.post('/api/editor/logout', signIn.endSession);
  router.use(createWebsite(dataFolder, accounts, sessions, signIn.findSecurity));
  router.use('/api/editor', content);
  router.use(answerFailure);
  return { router, findSecurity: signIn.findSecurity };
}
