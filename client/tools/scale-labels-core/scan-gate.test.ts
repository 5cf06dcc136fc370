import { expect, test, vi } from 'vitest';
import { ScanGate, type ScanGateParts, type ScanSnapshot, type WaitingLabel } from './scan-gate';

const ham = '2001234012508';

/** A gate whose labels are saved when the test says so. */
function gateOf(parts: Partial<ScanGateParts<string>> = {}, restored?: Omit<ScanSnapshot, 'version'>) {
  const sent: WaitingLabel[] = [];
  const kept: ScanSnapshot[] = [];
  const ids = ['id 1', 'id 2', 'id 3', 'id 4', 'id 5'];
  const gate = new ScanGate<string>(
    {
      save: async (label) => {
        sent.push(label);
        return label.requestId;
      },
      persist: (snapshot) => void kept.push(snapshot),
      newId: () => ids.shift() ?? 'another id',
      ...parts,
    },
    restored,
  );
  return { gate, sent, kept };
}
/**
 * Accepting starts the saving without waiting for it, so tests poll here until the queue is empty.
 */
const isSaved = (gate: ScanGate<string>) => vi.waitFor(() => expect([gate.mode, gate.queue]).toEqual(['ready', []]));

test('each copy of a batch is saved once, and again after the next batch has begun', async () => {
  const { gate, sent } = gateOf();
  expect(gate.accept({ [ham]: 3 })).toBe(true);
  // Refused because the three copies still wait.
  expect(gate.startNextBatch()).toBe(false);
  await isSaved(gate);
  // Three copies are already known, so three and two bring nothing new, and four adds just one,
  // with id 4.
  expect([gate.accept({ [ham]: 3 }), gate.accept({ [ham]: 2 }), gate.accept({ [ham]: 4 })]).toEqual([
    false,
    false,
    true,
  ]);
  await isSaved(gate);
  expect(gate.startNextBatch()).toBe(true);
  gate.accept({ [ham]: 1 });
  await isSaved(gate);
  expect(sent.map(({ requestId }) => requestId)).toEqual(['id 1', 'id 2', 'id 3', 'id 4', 'id 5']);
  expect([gate.count, gate.result]).toEqual([5, 'id 5']);
});

test.each([
  ['a code that is too short', { 2001234: 1 }],
  ['one that is too long', { [`2${'0'.repeat(32)}`]: 1 }],
  ['more copies than a tray holds', { [ham]: 33 }],
  ['half a copy', { [ham]: 0.5 }],
])('%s is not taken', (_, counts) => {
  const { gate, kept } = gateOf();
  // Nothing was kept either: a refused count never reaches the snapshot.
  expect([gate.accept(counts), kept]).toEqual([false, []]);
});

test('when too many wait, the same copies can be offered again later', async () => {
  let answer = (): void => {};
  const connection = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const { gate } = gateOf({ save: () => connection.then(() => 'saved') });
  // 19 codes with 10 copies each make 190 waiting labels; 11 more would be 201, one above the
  // limit of 200.
  const tray = Object.fromEntries(Array.from({ length: 19 }, (_, place) => [String(20_000_000 + place), 10]));
  gate.accept(tray);
  expect(gate.accept({ [ham]: 11 })).toBe(false);
  expect([gate.error, gate.queue.length, gate.seen[ham]]).toEqual([
    expect.stringContaining('停稳镜头'),
    190,
    undefined,
  ]);
  answer();
  await isSaved(gate);
  expect(gate.accept({ [ham]: 11 })).toBe(true);
});

test('a lost answer pauses, and the same copy is sent again', async () => {
  // Only the first call fails; later ones return undefined, which the gate takes as a reply.
  const save = vi.fn<(label: WaitingLabel) => Promise<string>>().mockRejectedValueOnce(new Error('offline'));
  const { gate } = gateOf({ save });
  gate.accept({ [ham]: 2 });
  await vi.waitFor(() => expect([gate.mode, gate.error]).toEqual(['paused', 'offline']));
  expect([gate.accept({ [ham]: 3 }), gate.queue.length]).toEqual([false, 2]);
  expect(await gate.retry()).toBe(true);
  // The failed copy stayed first in the queue with its id, so id 1 goes out twice before id 2.
  expect(save.mock.calls.map(([{ requestId }]) => requestId)).toEqual(['id 1', 'id 1', 'id 2']);
});

test('what can’t be kept isn’t taken, and what was saved but not struck off is sent again', async () => {
  let isFull = true;
  const persist = (): void => {
    if (isFull) throw new Error('full');
  };
  const { gate, sent } = gateOf({ persist });
  // The snapshot is kept before the gate's own fields change, so the failure leaves them as they
  // were. Id 1 is used up by this attempt.
  expect(() => gate.accept({ [ham]: 1 })).toThrow('full');
  expect([gate.queue, gate.seen]).toEqual([[], {}]);

  isFull = false;
  gate.accept({ [ham]: 1 });
  // The save has begun but its reply is handled later, so this makes the snapshot after the save
  // fail.
  isFull = true;
  await vi.waitFor(() => expect(gate.mode).toBe('paused'));
  expect([gate.queue.length, gate.count]).toEqual([1, 0]);
  isFull = false;
  await gate.retry();
  // Sent twice under one id, the label is counted once.
  expect([sent.map(({ requestId }) => requestId), gate.count]).toEqual([['id 2', 'id 2'], 1]);
});

test('a label whose answer comes after the end stays among the waiting, and the next scan saves it', async () => {
  let answer = (_: string): void => {};
  const save = () =>
    new Promise<string>((resolve) => {
      answer = resolve;
    });
  const before = gateOf({ save });
  before.gate.accept({ [ham]: 2 });
  before.gate.close();
  answer('saved');
  await vi.waitFor(() => expect(before.gate.working).toBe(false));
  // The newest snapshot is still the one from accepting: after closing, the reply strikes nothing
  // off.
  const [last] = before.kept.slice(-1);
  expect([last?.queue.length, last?.count, before.gate.mode]).toEqual([2, 0, 'closed']);

  const { gate, sent } = gateOf({}, last);
  // A restored queue starts paused, and submitting alone doesn't move it; only a retry does.
  expect([gate.mode, await gate.submit()]).toEqual(['paused', false]);
  expect(await gate.retry()).toBe(true);
  expect([sent.map(({ requestId }) => requestId), gate.count]).toEqual([['id 1', 'id 2'], 2]);
  // The restored gate also knows the two copies already taken, so the same tray brings nothing
  // new.
  expect(gate.accept({ [ham]: 2 })).toBe(false);
});

test('nothing is taken while a label is undone, also when that fails', async () => {
  const { gate } = gateOf();
  const undoing = gate.undoLast(async () => {
    expect(gate.accept({ [ham]: 1 })).toBe(false);
    throw new Error('refused');
  });
  await expect(undoing).rejects.toThrow('refused');
  // The failed undo leaves the gate ready. The second undo is refused because the label accepted
  // just before it still waits.
  expect([gate.mode, gate.accept({ [ham]: 1 }), await gate.undoLast(async () => {})]).toEqual(['ready', true, false]);
});
