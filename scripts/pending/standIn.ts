/**
 * A service whose turn has not come: it has the members given and answers them honestly.
 * Asking it for anything else fails with a message that names the member.
 */
export function standIn<Service extends object>(name: string, members: Partial<Service>): Service {
  return new Proxy(members as Service, {
    get(target, member, receiver) {
      if (member in target || typeof member === 'symbol' || member === 'then')
        return Reflect.get(target, member, receiver);
      throw new Error(`${name}.${member} is not built yet.`);
    },
  });
}
