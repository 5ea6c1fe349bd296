import { Entry } from '@napi-rs/keyring';
import type { SecretStore } from './secretKey';

/** On Linux only the Secret Service will do: the kernel's own keyring forgets everything at a restart. */
export function openSystemSecrets(account: string): SecretStore {
  const open = () => new Entry('corvane', account, { linux: { store: 'secret-service' } });
  return {
    read: () => open().getPassword(),
    write: (secret) => open().setPassword(secret),
  };
}
