import { isCallable } from '../core/namespace';
import { Corvane } from '../core/root';
import { type ServiceMap, type ServiceName, Services } from '../core/services';

/** Gives a service a second name, in the registry and on the root namespace, for code and markup that know only that. */
export function publishService<Name extends ServiceName>(name: Name, service: ServiceMap[Name]): void {
  Services.addConstant(name, service);
  if (isCallable(service)) Corvane.addFunction(name, service);
  else Corvane.addValue(name, service);
}
