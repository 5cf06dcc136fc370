import { cleanShort } from './cleaning';

/** The name of the computer that holds the database, fit to be shown; empty without one. */
export function databaseConnectionComputerName(resource: unknown): string {
  if (typeof resource !== 'object' || resource === null) return '';
  const name: unknown = Reflect.get(resource, 'computer_name');
  return typeof name === 'string' ? cleanShort(name, 100) : '';
}
