import { expect, test } from 'vitest';
import { type ServiceMap, ServiceRegistry } from './services';

declare module './services' {
  interface ServiceMap {
    testRuler: { length: number };
    testLabel: string;
  }
}

const registry = () => new ServiceRegistry('Services');

test('makes a service once, with what it needs', () => {
  const services = registry();
  let made = 0;
  services.addFactory('testLabel', ['testRuler', (ruler) => `${ruler.length} mm`]);
  services.addFactory('testRuler', () => {
    made++;
    return { length: 12 };
  });
  expect(services.getService('testLabel')).toBe('12 mm');
  expect(services.use(['testRuler', 'testLabel', (ruler, label) => [ruler.length, label]])).toEqual([12, '12 mm']);
  expect((services as unknown as ServiceMap).testRuler.length).toBe(12);
  expect(made).toBe(1);
});

test('refuses circles, at the latest when a service is asked for', () => {
  const services = registry();
  services.addFactory('testLabel', ['testRuler', (ruler) => `${ruler.length}`]);
  expect(() => services.addFactory('testRuler', ['testLabel', () => ({ length: 1 })])).toThrow(
    'Service testLabel already has dependency on testRuler service. Explicit cyclic dependencies are not allowed',
  );
  expect(services.exists('testRuler')).toBe(false);
  services.addFactory('testRuler', () => ({ length: services.getService('testLabel').length }));
  expect(() => services.getService('testLabel')).toThrow('testLabel → testRuler → testLabel');
});

test('a wrong name, a wrong type and a wrong result are errors of the type check', () => {
  const services = registry();
  // @ts-expect-error there is no such service
  services.addFactory('testLabel', ['testRuller', () => '']);
  // @ts-expect-error the ruler is no number
  services.addFactory('testLabel', ['testRuler', (ruler: number) => `${ruler}`]);
  // @ts-expect-error a label is a text
  services.addFactory('testLabel', () => 12);
  expect(services.exists('testLabel')).toBe(true);
});
