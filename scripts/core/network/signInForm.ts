import type { SecurityRecord } from '../pageGlobals';
import { Services } from '../services';
import { withTheme } from '../siteAddress';

interface SignInRequest {
  nameOrEmail: string;
  password: string;
  rememberMe: boolean;
}

interface SignInField<Value> {
  value: Value;
  valid: boolean;
  changed: boolean;
  onChange(): void;
}

/** What the markup of the sign-in form is bound to. */
interface SignInFormModel {
  username: SignInField<string> & { required: true };
  password: SignInField<string> & { required: true };
  rememberMe: SignInField<boolean>;
  actionInProgress: boolean;
  performSignIn(event: Event): false;
  startWithoutAccount(event: Event): false;
}

/** The ways to sign in that the form offers. */
interface SignInWays {
  withPassword(login: SignInRequest): Promise<SecurityRecord>;
  withoutAccount(): Promise<SecurityRecord>;
}

function makeModel(ways: SignInWays, signedIn: (security: SecurityRecord) => void): SignInFormModel {
  async function signIn(ask: () => Promise<SecurityRecord>): Promise<void> {
    if (model.actionInProgress) return;
    model.actionInProgress = true;
    try {
      signedIn(await ask());
    } catch (error) {
      const { details, message } = error as { details?: unknown; message?: string };
      globalThis.reportAppWarning(details ?? error);
      Services.notificationsManager.warning(message || 'Please verify your input and try again');
    } finally {
      model.actionInProgress = false;
    }
  }

  async function signInWithPassword(): Promise<void> {
    const { username, password, rememberMe } = model;
    if (!username.valid || !password.valid) return;
    const nameOrEmail = username.value.trim().toLowerCase();
    await signIn(() => ways.withPassword({ nameOrEmail, password: password.value, rememberMe: rememberMe.value }));
  }

  const answer = (signingIn: () => Promise<void>) => (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    void signingIn();
    return false as const;
  };

  const model: SignInFormModel = {
    username: {
      value: '',
      required: true,
      valid: false,
      changed: false,
      onChange() {
        model.username.changed = true;
        model.username.valid = model.username.value.trim() !== '';
      },
    },
    password: {
      value: '',
      required: true,
      valid: false,
      changed: false,
      onChange() {
        model.password.changed = true;
        model.password.valid = model.password.value !== '';
      },
    },
    rememberMe: {
      value: false,
      valid: true,
      changed: false,
      onChange() {
        model.rememberMe.changed = true;
      },
    },
    actionInProgress: false,
    performSignIn: answer(signInWithPassword),
    startWithoutAccount: answer(() => signIn(ways.withoutAccount)),
  };
  return model;
}

/** Shows the sign-in form until somebody has signed in; answers who. */
export async function showSignInForm(ways: SignInWays): Promise<SecurityRecord> {
  const container = document.getElementById('signInFormContainer');
  if (!container) throw new Error('The page has no place for the sign-in form.');
  const { classList } = document.body;
  let signIn: (security: SecurityRecord) => void = () => {};
  const signedIn = new Promise<SecurityRecord>((resolve) => {
    signIn = resolve;
  });
  const view = await Services.templatesManager.render(container, 'sign-in-form.html', makeModel(ways, signIn));
  for (const link of container.querySelectorAll('a')) link.href = withTheme(link.href);
  classList.remove('app-core-loading');
  classList.add('signing-in');

  const security = await signedIn;
  await container.animate({ opacity: [1, 0] }, { duration: 200 }).finished;
  view.unbind();
  container.replaceChildren();
  classList.remove('signing-in');
  classList.add('app-core-loading');
  return security;
}
