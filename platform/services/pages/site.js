const find = (selector) => document.querySelector(selector);
const say = (text) => {
  const message = find('#message');
  if (message) message.textContent = text;
};

/**
 * Who comes back to a browser that is still signed in may want another account: only a sign-in opens the program. The tab
 * remembers it, since a link from anywhere can say what it likes.
 */
const JUST_SIGNED_IN = 'just-signed-in';
const isForDesktop =
  location.pathname === '/login/desktop' || new URLSearchParams(location.search).get('for') === 'desktop';

async function post(address, body = {}) {
  say('');
  const answer = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
  const content = await answer.json();
  if (!answer.ok) throw Object.assign(new Error(content.message), { status: answer.status });
  return content;
}

const report = (error) =>
  say(
    error.status
      ? error.message
      : 'The sign-in could not be reached. Check that Corvane is still running and try again.',
  );

async function signIn(address, body) {
  try {
    await post(address, body);
    if (isForDesktop) sessionStorage.setItem(JUST_SIGNED_IN, 'yes');
    location.assign(isForDesktop ? '/login/desktop' : '/app/');
  } catch (error) {
    report(error);
  }
}

async function handOverToDesktop() {
  try {
    const { code, link } = await post('/auth/desktop/make-code');
    find('#desktop-link').href = link;
    find('#code').textContent = code;
    await showAccount();
    find('#sign-in').hidden = true;
    find('#hand-over').hidden = false;
    if (!sessionStorage.getItem(JUST_SIGNED_IN)) return;
    sessionStorage.removeItem(JUST_SIGNED_IN);
    location.assign(link);
  } catch (error) {
    if (error.status === 403) find('#sign-in').hidden = false;
    else report(error);
  }
}

async function showAccount() {
  const answer = await fetch('/auth/me');
  if (!answer.ok) {
    location.assign('/login');
    return;
  }
  const { user } = await answer.json();
  find('#account').textContent = [user.name, user._email].filter(Boolean).join(', ');
}

find('[data-start]')?.addEventListener('click', () => signIn('/auth/local-login'));
find('form[data-post]')?.addEventListener('submit', (event) => {
  event.preventDefault();
  signIn(event.target.dataset.post, Object.fromEntries(new FormData(event.target)));
});
find('[data-sign-out]')?.addEventListener('click', () =>
  post('/auth/logout').then(() => location.assign(isForDesktop ? '/login/desktop' : '/login'), report),
);
if (find('#hand-over')) handOverToDesktop();
else if (find('#account')) showAccount().catch(report);
if (isForDesktop) for (const link of document.querySelectorAll('.or a')) link.search = '?for=desktop';
