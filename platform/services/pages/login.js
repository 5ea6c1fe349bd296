const message = document.getElementById('message');

async function signIn(address, body = {}) {
  message.textContent = '';
  const answer = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
  if (answer.ok) location.assign('/app/');
  else message.textContent = (await answer.json()).message;
}

const unreachable = () => {
  message.textContent = 'The sign-in could not be reached. Check that Corvane is still running and try again.';
};

document.getElementById('start').addEventListener('click', () => signIn('/auth/local-login').catch(unreachable));
document.getElementById('sign-in').addEventListener('submit', (event) => {
  event.preventDefault();
  signIn('/auth/password-login', Object.fromEntries(new FormData(event.target))).catch(unreachable);
});
