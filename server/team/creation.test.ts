/*
 * Sends creations to a running test shop as its owner and compares the replies and the people list
 * that follows. One shop and one store id are shared: beforeAll sets them and enables the team, so
 * people made by an earlier test are still there in the next. Request bodies come from two
 * builders, one for a person and one for a cashier device, which takes its register ids from the
 * list. The tests cover repeated requests, numbers and accounts, refused fields and registers.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  type CreationCheck,
  jobs,
  type PersonCreation,
  peoplePaths,
  type StaffWorkspaceReply,
  type TeamPeopleList,
  type TeamPersonRecord,
} from '../../contract/people';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let storeId: string;
/** This shop has no team yet. */
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 0 });
  owner = await shop.signedIn('HONGYUN');
  const { body } = await owner.get<StaffWorkspaceReply>(`${peoplePaths.workspaces}hongyun-avellaneda-3115`);
  expect(body).toMatchObject({ state: 'not_enabled', can_enable: true });
  storeId = body.store_id;
  // Enabling also makes the register 'Caja 1', whose id till() reads later on.
  await owner.post(peoplePaths.enable, { store_id: storeId });
});
afterAll(() => shop.close());

const list = async (): Promise<TeamPeopleList> =>
  (await owner.get<TeamPeopleList>(`${peoplePaths.profiles}?store_id=${storeId}&search=&job_key=&status=`)).body;

/**
 * Each call draws a new request_id, so two calls are two creations; a test of repetition has to
 * keep one body. What is passed as change comes last and replaces any default.
 */
function butcher(change: object = {}): PersonCreation {
  const person = { store_id: storeId, display_name: 'Raúl', device_name: '肉柜手机', job_key: 'carnicero' } as const;
  return { ...person, feature_permissions: ['print_labels'], fields: {}, request_id: randomUUID(), ...change };
}

/**
 * Here change goes into the policy, not into the person. Ending at 00:00 means the midnight after
 * the start: from 08:00 that is 0 + 1440 - 480 = 960 minutes, or 16 hours.
 */
async function till(change: object = {}): Promise<PersonCreation> {
  const register_ids = (await list()).cashier_registers.map(({ id }) => id);
  const cashier_policy = { weekdays: [0, 6], starts_at: '08:00', ends_at: '00:00', register_ids, ...change };
  return butcher({ job_key: 'cashier', feature_permissions: ['cashier'], cashier_policy });
}

const create = (person: PersonCreation) => owner.post<TeamPersonRecord>(peoplePaths.profiles, person);

test('a person is made once, however often she is sent', async () => {
  const person = butcher({ display_name: 'Una sola vez' });
  const check = () =>
    owner.post<CreationCheck>(peoplePaths.check, { store_id: storeId, request_id: person.request_id });
  expect((await check()).body).toEqual({ found: false, profile: null });

  // Sent together on purpose: whichever gets its transaction first inserts the row, and the other
  // two must find it by request_id.
  const answers = await Promise.all([create(person), create(person), create(person)]);
  const [first] = answers;
  expect(answers.map(({ body }) => body)).toEqual([first?.body, first?.body, first?.body]);
  expect((await check()).body).toEqual({ found: true, profile: first?.body });
  expect((await list()).items.filter(({ display_name }) => display_name === 'Una sola vez')).toHaveLength(1);

  // The same request_id with another name has another hash, so it is a conflict and not a repeat.
  expect((await create({ ...person, display_name: 'Otra' })).status).toBe(409);
});

test('everybody gets a number of her job and an account of her own', async () => {
  // Only the thousands are compared, because a butcher from the test before may already hold the
  // first number of that job. With a start of 4001, a number of 4007 would pass, as both give 4.
  const people = await Promise.all(
    Object.entries(jobs).map(async ([job_key, { start }]) => {
      const { body } = await create(job_key === 'cashier' ? await till() : butcher({ job_key }));
      expect(Math.trunc(Number(body.staff_number) / 1000)).toBe(Math.trunc(Number(start) / 1000));
      return body;
    }),
  );
  expect(new Set(people.map(({ login_account }) => login_account)).size).toBe(people.length);
  for (const { login_account } of people) expect(login_account).toMatch(/^[1-9]\d{9}$/);
});

// The bodies are functions because the table is read before beforeAll has run, when there is
// neither a store id nor a register to ask for.
test.each<[string, () => PersonCreation | Promise<PersonCreation>]>([
  ['device_name', () => butcher({ device_name: ' ' })],
  ['display_name', () => butcher({ display_name: 'x'.repeat(65) })],
  ['display_name', () => butcher({ display_name: 'Raúl\nMedina' })],
  ['job_key', () => butcher({ job_key: 'owner' })],
  ['feature_permissions', () => butcher({ feature_permissions: ['full_access'] })],
  ['identity_document', () => butcher({ fields: { identity_document: '1234567' } })],
  ['start_date', () => butcher({ fields: { start_date: '2999-01-01' } })],
  ['birth_date', () => butcher({ fields: { birth_date: '1990-02-30' } })],
  ['contact', () => butcher({ fields: { contact: '1'.repeat(161) } })],
  ['salary', () => butcher({ fields: { salary: '1' } })],
  ['weekdays', () => till({ weekdays: [] })],
  ['weekdays', () => till({ weekdays: [7] })],
  ['ends_at', () => till({ ends_at: '24:00' })],
  ['register_ids', () => till({ register_ids: ['of another shop'] })],
])('a refusal names the field %s', async (field, person) => {
  const { status, body } = await create(await person());
  expect({ status, body }).toMatchObject({ status: 400, body: { field } });
});

test('a register stands at one device, and is there once after a lost answer', async () => {
  await create(await till());
  const device = (await create(await till())).body;
  const register = (display_name: string) =>
    owner.post(peoplePaths.registers, { store_id: storeId, device_id: device.id, display_name });
  // One after another, as each answer depends on the one before: the repeat of 'Caja 2' succeeds
  // without a second row, and another name for the same device is refused.
  const statuses = [await register('Caja 2'), await register('Caja 2'), await register('Caja 3')];
  expect(statuses.map(({ status }) => status)).toEqual([204, 204, 400]);
  const { cashier_registers: registers } = await list();
  expect(registers.map(({ number, display_name }) => `${number} ${display_name}`)).toEqual(['01 Caja 1', '02 Caja 2']);
});
