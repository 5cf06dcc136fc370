/*
 * Checks the right to print at the HTTP routes, with real sign-ins to one test shop. An employee
 * who may print goes from search to dispatch, and the owner then fails to find his job. A manager
 * whose right is taken away gets empty answers from the reads and refusals from the rest.
 */
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { labelPrintPaths as paths, phonePrintPaths, printedOnPhonePath } from '../../contract/label-print';
import { startTestShop, type TestShop } from '../shop-under-test';
import { LabelPerson } from './printing-under-test';

let shop: TestShop;
let owner: LabelPerson;
beforeAll(async () => {
  shop = await startTestShop();
  owner = new LabelPerson(await shop.signedIn());
});
afterAll(() => shop.close());

test('an employee prints without learning costs, and nobody sees another’s jobs', async () => {
  const employee = new LabelPerson(await shop.signedIn('CARLOS'));
  const { body: profile } = await employee.saveProfile();
  const { items } = (await employee.products({ pending_only: 'true' })).body;
  // He may print, yet the cost arrives as null.
  expect(items[0]).toMatchObject({ cost_price: null, label_pending: true });
  const job = await employee.newJob(profile, [items[0]?.barcode ?? '']);
  expect((await employee.ofJob('dispatch', job.id)).body.status).toBe('SUBMITTED_TO_OS');
  // Not found rather than forbidden, so the answer doesn't tell that the job exists.
  expect((await owner.job(job.id)).status).toBe(404);
});

test('who may not print gets empty lists, and can change nothing', async () => {
  const db = new BetterSqlite3(`${shop.dataDir}/accounts.db`);
  // Replaces the managers' rights as a whole, which leaves them without `print_labels`. It happens
  // before the sign-in below.
  db.exec(`UPDATE grants SET rights = '{"remote_reports":true}' WHERE staff_role = 'manager'`);
  db.close();
  const manager = new LabelPerson(await shop.signedIn('LINMEI'));
  const answers = await Promise.all(
    [paths.scope, paths.targets, paths.profiles, paths.categories].map((at) => manager.get(at)),
  );
  // Status 200 matters as much as the empty lists, because the page asks for these before it knows
  // what the user may do.
  expect([...answers, await manager.products()].map(({ status, body }) => [status, body])).toEqual([
    [200, expect.objectContaining({ can_print: false, author_kind: 'employee' })],
    [200, { targets: [] }],
    [200, { profiles: [] }],
    [200, { categories: [] }],
    [200, { query_id: '', total: 0, items: [], next_cursor: null }],
  ]);
  const ofPhone = [phonePrintPaths.take, phonePrintPaths.result, phonePrintPaths.immediateReport];
  const writes = [paths.selection, paths.preview, paths.submit, paths.dispatch, paths.editor_job, ...ofPhone];
  // The bodies are empty and the job "x" doesn't exist, so a 403 also shows that the right is
  // checked before the input is.
  const refused = await Promise.all([
    manager.saveProfile(),
    manager.get('immediate-context/7791234567898'),
    manager.visitor.post(printedOnPhonePath, {}),
    ...writes.map((at) => manager.post(at.replace(':job_id', 'x'), {})),
  ]);
  expect(new Set(refused.map(({ status }) => status))).toEqual(new Set([403]));
});
