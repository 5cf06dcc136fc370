import { vi } from 'vitest';
import { type StaffSession, staffPaths } from '../../../contract/staff-page';
import { publishStoredDecimal } from '../../ui/numbers/stored-decimal';
import { element } from '../../ui/page-under-test';
import frame from './index.html?raw';
import { publishEmployeeScanner } from './products/scanner';
import { staff } from './session';
import { startStaffPage } from './start-up';

/** For page tests: the staff's page with a device whose answers the test gives. */

type Answer = unknown | Error | ((payload: Record<string, unknown>) => unknown);

/** By operation, or by path for what goes on to the server; an error is a refusal. */
export const answers = new Map<string, Answer>();

/** Operations and paths in the order in which they were asked, with what came with them. */
export const asked: [name: string, body: unknown][] = [];
export const askedFor = (name: string): unknown[] => asked.filter(([each]) => each === name).map(([, body]) => body);

async function call(operation: string, payload: Record<string, unknown> = {}): Promise<unknown> {
  const isRequest = operation === 'identity.request';
  const name = isRequest ? String(payload.path) : operation;
  const body = isRequest ? payload.body : payload;
  asked.push([name, body]);
  const answer = answers.get(name);
  const reply = typeof answer === 'function' ? await answer(body) : answer;
  if (reply instanceof Error) throw reply;
  return reply;
}

export const sessionOf = (changes: Partial<StaffSession> = {}): StaffSession => ({
  token: 'worthless-elsewhere',
  operator_id: 'p1',
  permissions: ['view_products'],
  module_visibility: { products: true },
  workbench_enabled: true,
  supported_paths: [staffPaths.lookup, staffPaths.search],
  ...changes,
});

/** As the device's program opens it, with a live session unless the test wants the sign-in card. */
export async function openStaffPage(session: StaffSession | null, identity: object = {}): Promise<void> {
  asked.length = 0;
  answers.clear();
  Object.assign(staff, { token: null, busy: false, centralAccount: false, account: '' });
  vi.stubGlobal('NativeIdentity', { call, invalidate: async () => {}, generation: 0 });
  document.body.innerHTML = /<body[^>]*>(.*)<\/body>/s.exec(frame)?.[1]?.replace(/\{\w+ \w+\}/g, '') ?? '';
  publishStoredDecimal();
  publishEmployeeScanner();
  const login_context = {
    role_labels: { carnicero: '肉柜员' },
    people: [{ id: 'p1', display_name: '张师傅', role: 'carnicero' }],
    login_revision: 'r1',
    store_name: '幸福超市',
  };
  answers.set('identity.restore', {
    can_restore: true,
    account: '1234567890',
    mode: 'activate',
    can_resume: session !== null,
    ...identity,
  });
  answers.set('identity.resume', { device_id: 'd1', store_id: 's1', login_context, session });
  answers.set(staffPaths.loginContext, login_context);
  startStaffPage();
  await vi.waitFor(() => {
    if (element(session ? '#staffSession' : '#staffCard').hidden) throw new Error('The page is still starting.');
  });
}

/** Of what can be seen. */
export const texts = (selector: string): string[] =>
  [...document.querySelectorAll<HTMLElement>(selector)]
    .filter((each) => each.checkVisibility())
    .map(({ textContent }) => textContent.replaceAll('\u00a0', ' '));

/** Nobody has to answer before the test says so. */
export function later<Value>(): { promise: Promise<Value>; answer: (value: Value) => void } {
  let answer: (value: Value) => void = () => {};
  const promise = new Promise<Value>((resolve) => {
    answer = resolve;
  });
  return { promise, answer };
}
