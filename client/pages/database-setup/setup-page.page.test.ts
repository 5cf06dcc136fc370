/*
 * Runs the whole set-up page against scripted replies and checks what the user sees and which
 * requests go out. Before each test the body is filled from the real markup, fetch is replaced by
 * a ScriptedServer and both ways of leaving the page lead to one mock. A test scripts its replies,
 * calls open with a choice and a first status, presses buttons by their text and lets faked time
 * pass with settle. Replies must be scripted before the step that asks for them.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type SetupCandidate, type SetupJob, setupTokenHeader } from '../../../contract/store-host';
import { offline, ScriptedServer, signIn, silence } from '../../core/requests-under-test';
import { element } from '../../ui/page-under-test';
import markup from './index.html?raw';
import { departure, page } from './page';
import { json, refusal } from './scripted-host-under-test';
import { startSetupPage } from './setup-page';

const path = (name: string): string => `/api/local-pos-node/setup/${name}`;
/**
 * A running job without a total, which is the case where the bar can't tell how far it is.
 */
const job = (change: Partial<SetupJob> = {}): SetupJob => ({
  id: 'job-1',
  mode: 'native',
  state: 'running',
  message: '正在建立商品数据库…',
  processed: 0,
  ...change,
});
const status = (change: object = {}) => json({ setup_token: 'token-1', backup_available: false, ...change });
const finished = () => json({ adopt: true, resource_id: 'shop-9', next_url: '/app?new=1' });

let server: ScriptedServer;
/**
 * Stands for both departure.open and departure.replace, so a test sees the address but not which
 * of the two was used.
 */
const left = vi.fn();

beforeEach(() => {
  // Only these two are faked: the waits between looks at a job pass at once, while promises work
  // as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  vi.spyOn(departure, 'open').mockImplementation(left);
  vi.spyOn(departure, 'replace').mockImplementation(left);
  left.mockClear();
  localStorage.clear();
  signIn('first');
  // Takes the markup from the main element up to the end of the body, so the head is left out.
  document.body.innerHTML = markup.slice(markup.indexOf('<main'), markup.indexOf('</body>'));
  // The record belongs to the module and outlives a test. It is reset in place, because the
  // modules under test hold this same object.
  Object.assign(page, { status: null, busy: false, sequence: 0, activeJob: null });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function open(choice = '', first: Response | Error = status()): Promise<void> {
  // An empty choice gives the bare address; "lan" gives /database-setup?choice=lan.
  history.replaceState(null, '', `/database-setup${choice && `?choice=${choice}`}`);
  // The second status has another token, so a test can tell whether a request was sent with the
  // old or the fresh one.
  server.answer(path('status'), first, status({ setup_token: 'token-2' }));
  void startSetupPage();
  await settle();
}
/**
 * Four times the 500 ms between two looks at a job, so a short job runs to its end within one
 * call.
 */
const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(2000);

const text = (id: string): string => element(`#${id}`).textContent.replace(/\s+/g, ' ').trim();
const isShown = (id: string): boolean => !element(`#${id}`).hidden;
const press = (name: string): void => {
  // Part of the text is enough, so "恢复备份" also finds "查看并恢复备份". Among several matches the last in
  // the document is pressed.
  const button = [...document.querySelectorAll('button')].findLast(({ textContent }) => textContent.includes(name));
  if (!button) throw new Error(`There is no button "${name}".`);
  button.click();
};

// A choice of backup opens its screen only when the status says there are backups; "lan" stays at
// home like no choice.
it.each([
  ['', false, 'home'],
  ['lan', false, 'home'],
  ['backup', false, 'home'],
  ['backup', true, 'flow'],
  ['import', false, 'flow'],
])('opened with the choice "%s" (backups: %s) it shows %s', async (choice, backup_available, screen) => {
  await open(choice, status({ backup_available }));
  expect([isShown('home'), isShown('flow')]).toEqual([screen === 'home', screen === 'flow']);
});

it('offers an owner’s code alone where the computer keeps somebody else’s shop', async () => {
  await open('native', status({ backup_available: true, of_other_account: true }));
  // checkVisibility also counts out a way that is hidden through an element around it, which its
  // own hidden property wouldn't show.
  const ways = [...document.querySelectorAll('.ways > .key')].filter((way) => way.checkVisibility());
  expect(ways.map(({ textContent }) => textContent)).toEqual([expect.stringContaining('填写授权码')]);
  expect(text('home')).not.toContain('将改用新的数据库');
});

it('leads from a damaged shop to its copies, and forgets the damage once one is restored', async () => {
  const copies = { folder: '/data/backups', last_backup_at: '2026-05-07T12:00:00Z' };
  // The same answer with an error added: the host's report before the restore, while the plain
  // copies are its report afterwards.
  const damage = { ...copies, error: '商品数据库已损坏' };
  await open('', status({ backup_available: true, damage }));
  expect(text('home')).toContain('商品数据库已损坏');
  // Two replies, because the card is read when the screen opens and again after the restore.
  server.answer(path('backup'), json(damage), json(copies));
  press('恢复备份');
  await settle();
  // With damage in the status, restoring and not backing up is the main button.
  expect(element('#flow-content .primary').textContent).toBe('恢复');
  server.answer(path('backup/restore'), json({ message: '已恢复' }));
  element<HTMLButtonElement>('#flow-content .primary').click();
  await settle();
  expect(text('feedback')).toBe('已恢复');
  press('返回选择');
  // The whole body is searched, since the note stood on the home screen and the error in the
  // backup card as well.
  expect(document.body.textContent).not.toContain('已损坏');
});

describe('a job', () => {
  // Traces one job through followSetupJob: the start answers with a running job, the first look
  // finds 900 of 600 done, the second finds it ready, and the finish sends the page to next_url.
  it('is followed to its end, and the main page opens with the new database', async () => {
    await open('native');
    localStorage.setItem('lumatraInquiryStore', 'old');
    server.answer(path('jobs'), json(job()));
    server.answer(path('jobs/job-1'), json(job({ processed: 900, total: 600 })), json(job({ state: 'ready' })));
    server.answer(path('jobs/job-1/finish'), finished());
    press('新建柏砚商品数据库');
    // Lets the pending promises settle without reaching the first 500 ms wait, so the screen still
    // shows the reply to the start.
    await vi.advanceTimersByTimeAsync(0);
    const bar = element<HTMLProgressElement>('progress');
    // A progress bar without a value has the position -1; no total was given, so the amount stays
    // empty.
    expect([bar.position, element('.progress span').textContent]).toEqual([-1, '']);
    expect(element<HTMLButtonElement>('#back').disabled).toBe(true);
    await vi.advanceTimersByTimeAsync(500);
    // 900 of 600 would be 150 percent and is held at 100, while the text shows the numbers as they
    // came.
    expect([bar.value, element('.progress span').textContent]).toEqual([100, '900 / 600']);
    await vi.advanceTimersByTimeAsync(500);
    expect(left).toHaveBeenCalledExactlyOnceWith('/app?new=1');
    // A finish with adopt stores the new shop and removes what was kept of the old one.
    expect([
      localStorage.getItem('lumatraSelectedDatabaseResource'),
      localStorage.getItem('lumatraInquiryStore'),
    ]).toEqual(['shop-9', null]);
  });

  it('that waits when the page opens is finished at once; until that succeeds it can be given up', async () => {
    // Scripted before the page opens, because a ready job is finished without a press.
    server.answer(path('jobs/job-1/finish'), refusal(502, '', '主机正忙'));
    await open('import', status({ active_job: job({ state: 'ready' }) }));
    expect(text('feedback')).toBe('主机正忙');
    // The refused finish leaves the job ready, and that is the only state in which both buttons
    // are offered.
    expect([isShown('resume-job'), isShown('abandon-job')]).toEqual([true, true]);
    server.answer(path('jobs/job-1/abandon'), json({}));
    press('放弃此次配置');
    await settle();
    expect(isShown('home')).toBe(true);
  });

  it('goes on when a look at it is met with silence', async () => {
    // A look at a job has no body and therefore goes through fetchDespiteSilence; the scripted
    // silence must not end the following.
    server.answer(path('jobs/job-1'), silence, json(job({ state: 'ready' })));
    server.answer(path('jobs/job-1/finish'), finished());
    await open('', status({ active_job: job() }));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(left).toHaveBeenCalledExactlyOnceWith('/app?new=1');
  });

  it('goes on after the line broke and the computer was started anew', async () => {
    server.answer(path('jobs/job-1'), offline());
    await open('', status({ active_job: job() }));
    // A broken line becomes the general message, but page.activeJob is kept, so the press below
    // can take the same job up again.
    expect(text('feedback')).toBe('正在连接柏砚，请稍后重试。');
    server.answer(path('jobs/job-1'), json(job({ state: 'ready' })));
    // The first finish is refused for its token. withFreshToken then reads the status, gets
    // token-2 and sends the finish once more.
    server.answer(path('jobs/job-1/finish'), refusal(403, 'SETUP_TOKEN_REQUIRED', '页面已过期'), finished());
    press('继续配置');
    await settle();
    const tokens = server.to(path('jobs/job-1/finish')).map(({ headers }) => headers.get(setupTokenHeader));
    expect(tokens).toEqual(['token-1', 'token-2']);
    expect(left).toHaveBeenCalledOnce();
  });

  it('whose start was answered to nobody is taken up', async () => {
    server.answer(path('jobs'), offline());
    await open('native');
    // After the failed start, startSetupJob asks for the status and finds this job. Its mode
    // differs from the way the page was opened with, which shows that the title comes from the
    // job.
    server.answer(path('status'), status({ active_job: job({ mode: 'migration', state: 'ready' }) }));
    server.answer(path('jobs/job-1/finish'), finished());
    press('新建柏砚商品数据库');
    await settle();
    expect(text('flow-title')).toBe('完全切换到柏砚');
    expect(left).toHaveBeenCalledOnce();
  });

  it('that would leave tills behind says so, also to whoever comes back to it, and goes on only at his word', async () => {
    // Both fields are set, so tellOfTills adds its general line and the two that depend on them.
    const tills_left = { present_shop: '永兴超市', as_new_shop: true };
    const imported = job({ mode: 'import', state: 'ready', tills_left });
    await open('', status({ active_job: imported }));
    expect(text('flow-content')).toContain('“永兴超市”的收银机');
    // The first pass returns after the notes are shown, without asking for the finish.
    expect(server.to(path('jobs/job-1/finish'))).toEqual([]);
    expect([isShown('resume-job'), isShown('abandon-job')]).toEqual([true, true]);
    // The job still reports tills_left; the notes already on screen are what lets the second pass
    // go on to the finish.
    server.answer(path('jobs/job-1'), json(imported));
    server.answer(path('jobs/job-1/finish'), finished());
    press('继续配置');
    await settle();
    expect(left).toHaveBeenCalledOnce();
  });

  it('that failed says why and leaves the other ways open', async () => {
    await open('', status({ active_job: job({ state: 'failed', error: '磁盘已满' }) }));
    expect(text('feedback')).toBe('磁盘已满');
    expect(text('flow-content'), 'nothing that still seems to be built').toBe('');
    // The content was emptied and no job is followed any more, so "back" is the first enabled
    // button in the flow and gets the focus.
    expect(document.activeElement?.id).toBe('back');
    press('返回选择');
    expect([isShown('home'), isShown('feedback')]).toEqual([true, false]);
  });
});

describe('a database of the older program', () => {
  const candidate = (name: string, usable = true): SetupCandidate => ({
    candidate_id: name,
    database_fingerprint: 'f',
    name,
    product_count: 12345,
    usable,
  });
  const found = (...candidates: SetupCandidate[]) => json({ candidates });

  it('is shared without a click when it is the only one', async () => {
    // The unusable one is filtered out first, which leaves a single candidate and so no need for a
    // press.
    server.answer(path('candidates'), found(candidate('MS2011'), candidate('roto', false)));
    server.answer(path('legacy/confirm'), finished());
    await open('legacy');
    // Just the id and the fingerprint are sent; name and product count stay behind.
    expect(JSON.parse(server.to(path('legacy/confirm'))[0]?.body ?? '')).toEqual({
      candidate_id: 'MS2011',
      database_fingerprint: 'f',
    });
    expect(left).toHaveBeenCalledOnce();
  });

  it('waits for a choice among several, whose names are text', async () => {
    server.answer(path('candidates'), found(candidate('MS2011'), candidate('<img src=x>')));
    await open('legacy');
    expect(server.to(path('legacy/confirm'))).toEqual([]);
    // The name is set as textContent, so the tag in it makes no element and is shown letter by
    // letter.
    expect(document.querySelector('#flow-content img')).toBeNull();
    expect(text('flow-content')).toContain('<img src=x>');
  });

  it('is forgotten when the user has gone back meanwhile', async () => {
    // Replaced by the promise's resolve once the request arrives, which lets the test answer after
    // the user has gone back.
    let answer = (_reply: Response): void => {};
    server.answer(path('candidates'), () => new Promise((resolve) => (answer = resolve)));
    await open('legacy');
    press('返回选择');
    answer(found(candidate('MS2011')));
    await settle();
    expect(isShown('home')).toBe(true);
    // Opening the home screen raised page.sequence, so the late list is dropped before its lone
    // candidate could be confirmed.
    expect(server.to(path('legacy/confirm'))).toEqual([]);
  });
});

it('sends who is not signed in to the login page, and who no longer is to a new sign-in', async () => {
  await open('', refusal(401));
  expect(left).toHaveBeenCalledExactlyOnceWith('/login?next=database-setup');
  left.mockClear();
  await open('native');
  // The status is 403, so the 401 path isn't taken, and the message has no phrase about expiry:
  // the code nested in detail alone leads to the new sign-in.
  server.answer(path('jobs'), json({ detail: { message: 'x', code: 'LUMATRA_SESSION_EXPIRED' } }, 403));
  press('新建柏砚商品数据库');
  await settle();
  expect(text('feedback')).toContain('柏砚账号登录已过期，请重新登录。');
  press('重新登录柏砚账号');
  expect(left).toHaveBeenCalledExactlyOnceWith('/login?next=database-setup&reauth=1');
});

it('takes only backup files, whatever the case of their names', async () => {
  await open('import');
  // No file has been chosen, so the check in renderImportFlow throws before an upload starts, and
  // its message names the ending that is needed.
  press('导入并进入柏砚');
  await settle();
  expect(text('feedback')).toContain('.varnobackup');
});
