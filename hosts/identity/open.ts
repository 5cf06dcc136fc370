/*
 * Answers the operations that a page sends over its port. The operation's name picks a function
 * from one table, which gets the payload; handshakes skip the table and only raise the port's
 * epoch. Who is signed in is kept by the called functions, not here, so a newly opened port finds
 * it again.
 */
import type { HostPort } from '../../client/core/host/bridges';
import { staffPaths } from '../../contract/staff-page';
import { openPort } from '../port';
import { listSales, releaseSale, saveSale, takeOverSales } from '../sale-ledger';
import { ask, expectPerson, openDevice, restore, resume, selectAccount, signIn } from './staff';

type Operation = (payload: Record<string, unknown>) => unknown;

const openStaffPage = (): void => location.assign('/employee');

const operations: Record<string, Operation> = {
  // of the login page
  'identity.staff.sign_in': async (typed) => {
    // Leaving waits for the stored session; a rejected sign-in skips the navigation, and the login
    // page stays.
    await signIn(typed);
    openStaffPage();
  },
  'identity.staff.activate': ({ account, mode }) => {
    // 'restore' counts as a forgotten password and puts 'reset' into the record. Other values give
    // 'activate', or 'restore' where the device already holds that account's token.
    expectPerson(String(account), mode === 'restore');
    openStaffPage();
  },

  // of the staff's own page
  'identity.restore': restore,
  'identity.resume': resume,
  'identity.account.select': ({ account }) => selectAccount(String(account)),
  'identity.activate': (typed) => openDevice(staffPaths.activate, typed),
  'identity.reset': (typed) => openDevice(staffPaths.reset, typed),
  'identity.sign_in': (typed) => openDevice(staffPaths.signIn, typed),
  'identity.return': () => location.assign('/login'),
  'identity.request': ({ path, body }) => ask(String(path), Object(body)),
  'camera.authorize': () => ({}),

  'ledger.save': ({ raw }) => saveSale(String(raw)),
  'ledger.migrate': ({ raw }) => takeOverSales(String(raw)),
  'ledger.acknowledge': ({ transaction_id }) => releaseSale(String(transaction_id)),
  'ledger.list': listSales,
};

const handshakes: readonly unknown[] = ['hello', 'invalidate'];

/** The phone's and the shell's answers to `NativeIdentity`. */
export function openIdentityPort(): HostPort {
  let epoch = 0;
  return openPort(
    (request) => {
      if (handshakes.includes(request.operation)) {
        epoch += 1;
        return undefined;
      }
      const operation = operations[String(request.operation)];
      if (!operation) throw new Error('这个操作在演示环境里不能使用');
      // Object() turns a missing payload into an empty object, so destructuring handlers don't
      // throw.
      return operation(Object(request.payload));
    },
    'result',
    () => ({ epoch }),
  );
}
