import { Router } from 'express';

const COOKIE = 'corvane_theme';

/** The editor opens the site's pages with "?theme=dark" or "light"; without a word from it they follow the system. */
export function createPageTheme(): Router {
  const router = Router();
  router.use(({ query }, response, next) => {
    const theme = query['theme'];
    if (theme === 'dark' || theme === 'light') response.cookie(COOKIE, theme, { sameSite: 'lax' });
    next();
  });
  router.get('/pages/theme.css', ({ headers }, response) => {
    const theme = new RegExp(`\\b${COOKIE}=(dark|light)\\b`).exec(headers.cookie ?? '')?.[1] ?? 'light dark';
    response.set('Cache-Control', 'no-store').type('css').send(`:root { color-scheme: ${theme}; }\n`);
  });
  return router;
}
