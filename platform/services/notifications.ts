import { Router } from 'express';
import type { User } from './accounts';
import { RecordStore } from './recordStore';
import { createUserCheck, userOf } from './userCheck';

interface Message {
  created?: string;
  notificationType?: string;
  message?: string;
  blogLink?: string;
  notificationDate?: string;
}

/**
 * News that the operator puts into the folder "notifications" of the data folder, each a JSON file named by its id. An
 * account gets those that it hasn't marked as seen.
 */
export function createNotifications(
  dataFolder: string,
  findUser: (token: string) => Promise<User | undefined>,
): Router {
  const messages = new RecordStore<Message>(dataFolder, 'notifications');
  const seen = new RecordStore<string[]>(dataFolder, 'seen-notifications');
  const router = Router();
  router.use(['/notification', '/notification-seen'], createUserCheck(findUser));

  async function markAsSeen(user: User, ids: readonly string[]): Promise<void> {
    await seen.write(user.id, [...new Set([...((await seen.read(user.id)) ?? []), ...ids])]);
  }

  // The page leaves out those that it has, so it needs no selection by time.
  router.get('/notification/user', async (_request, response) => {
    const known = new Set(await seen.read(userOf(response).id));
    const found = [];
    for (const id of await messages.ids()) {
      if (known.has(id)) continue;
      // A damaged file must not hold back the others.
      const message = await messages.read(id).catch(() => undefined);
      if (message && typeof message === 'object') found.push({ ...message, id });
    }
    response.json(found.sort((a, b) => String(a.created).localeCompare(String(b.created))));
  });
  router.get('/notification/user-mark-all', async (_request, response) => {
    await markAsSeen(userOf(response), await messages.ids());
    response.json({ success: true });
  });
  router.post('/notification-seen/:id', async ({ params }, response) => {
    if ((await messages.ids()).includes(params.id)) await markAsSeen(userOf(response), [params.id]);
    response.json({ success: true });
  });
  return router;
}
