/*
 * Checks what completeQueuedProductSave sets off once a save has succeeded: the list of products
 * and at most one way to a label. The account and database in the state are real enough for
 * identityOf to match, while printing and notices are mocks. Each row of the table changes the job
 * and names the one mock that should hear of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { beginState, state } from '../../core/state';
import type { ProductSaveJob } from '../queue/job';
import type { SaveResult } from '../queue/services';
import { completeQueuedProductSave, withoutFollowUps } from './confirmed';
import { identityOf } from './context';

const result = { product: { barcode: '1', gid: 7, name: 'YERBA', updated_at: 'v2' } } as SaveResult;
/**
 * Changes replace whole top-level fields: a row that gives a request loses the url and method from
 * here.
 */
const job = (changes: object = {}): ProductSaveJob =>
  ({
    id: 'single-1',
    barcode: '1',
    identity: identityOf('1', '7'),
    request: { url: '', method: 'POST', body: { request_id: 'single-1', product: { print_label: false } } },
    followups: {},
    progress: {},
    ...changes,
  }) as ProductSaveJob;
const withAction = (editorAction: object): object => ({ followups: { editorAction } });
const withLabel = { request: { body: { request_id: 'single-1', product: { print_label: true } } } };
/**
 * Same database, other account: that alone makes the identity a foreign one.
 */
const ofOthers = { identity: identityOf('2', '7') };

/**
 * In this order they stand for the event to the shop's computer, the staged print outbox, the
 * immediate print, the notice and the product shown in the list.
 */
const [onComputer, afterwards, atOnce, reminder, shown] = Array.from({ length: 5 }, () => vi.fn());

beforeEach(() => {
  vi.clearAllMocks();
  atOnce?.mockResolvedValue(true);
  // The state is one object shared by the whole module, so leftovers of the test before have to go
  // first.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  // Account 1 and resource 7 give the same identity as the job's, which makes it a present one.
  beginState({
    account: JSON.parse('{"id":"1"}'),
    databaseConnection: { mode: 'lan', label: '', reason: '', resource_id: '7' },
  });
  provide({
    notice: reminder,
    showSavedProduct: shown,
    posProductMetadataCacheKey: () => '',
    usingChosenDatabaseBackup: () => false,
  });
  window.addEventListener('posproductsaved', onComputer as () => void);
  vi.stubGlobal('VarnoStagedPrintOutbox', { enqueue: afterwards });
  vi.stubGlobal('VarnoImmediateProductPrint', { saved: atOnce, has: () => true });
});
afterEach(() => {
  // Needs the very same function that was added, or listeners would pile up from test to test.
  window.removeEventListener('posproductsaved', onComputer as () => void);
  vi.unstubAllGlobals();
});

// An action decides before print_label is looked at: a computer label of another account is
// dropped, not sent elsewhere. In the last row both wishes for a label are taken out beforehand.
test.each([
  ['no label', {}, null],
  ['the label that the request names', withLabel, onComputer],
  ['a label on the computer', withAction({ target: 'computer' }), onComputer],
  ['none on the computer of another account', { ...ofOthers, ...withAction({ target: 'computer' }) }, null],
  ['a label that the phone prints while it saves', withAction({ target: 'bluetooth', immediate: true }), atOnce],
  ['a label that waited on the phone', withAction({ target: 'bluetooth', staged: true }), afterwards],
  ['a label that the server draws', withAction({ target: 'bluetooth' }), afterwards],
  [
    'none for a product that existed already',
    withoutFollowUps(job({ ...withLabel, ...withAction({ target: 'computer' }) })),
    null,
  ],
])('a save that arrives late brings %s', async (_title, changes, expected) => {
  await completeQueuedProductSave(job(changes), result);
  // The notice is among them, so an unexpected warning fails the row as well.
  const called = [onComputer, afterwards, atOnce, reminder].filter((follow) => follow?.mock.calls.length);
  expect(called).toEqual(expected ? [expected] : []);
  // The list is told even when no label is due, but not for another account's save.
  expect(shown).toHaveBeenCalledTimes('identity' in changes && changes.identity === ofOthers.identity ? 0 : 1);
});

test('a save stays listed until the label that it waits for can be printed', async () => {
  // Takes the outbox away after beforeEach put it there. The error reaches the caller because the
  // promise of printLater is returned, unlike that of the immediate print.
  vi.stubGlobal('VarnoStagedPrintOutbox', undefined);
  const staged = job(withAction({ target: 'bluetooth', staged: true }));
  await expect(completeQueuedProductSave(staged, result)).rejects.toThrow('打印没有加载成功');
});
