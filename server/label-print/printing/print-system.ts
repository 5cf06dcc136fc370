import { type ExecFileException, execFile } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import type { LabelPaper } from '../../../contract/label-print';
import type { PrintOutcome, PrintQueue } from './printers';

/** The computer's own print system, where it has one that answers these commands. They get lists of arguments, no shell. */

/** Whoever opens the page waits for what is asked; printers in the network are found after some seconds. */
const longestMs = { ask: 5_000, find: 8_000, print: 20_000 };
/** A few labels are out by then, and of a printer that is off it is known. */
const watchedMs = 3_000;
const betweenLooksMs = 200;

interface Answer {
  text: string;
  /** What kept it from answering. */
  failure?: { isMissing: boolean; isLate: boolean; text: string };
}

function run(
  command: 'lp' | 'lpstat' | 'cancel',
  options: readonly string[],
  timeout = longestMs.ask,
  input?: Buffer,
): Promise<Answer> {
  return new Promise((resolve) => {
    const settings = { env: { ...process.env, LC_ALL: 'C' }, timeout, maxBuffer: 4_000_000 };
    const child = execFile(command, options, settings, (error: ExecFileException | null, text, errors) => {
      const failure = error && {
        isMissing: error.code === 'ENOENT',
        isLate: error.killed === true,
        text: errors.trim(),
      };
      resolve(failure ? { text, failure } : { text });
    });
    // It may end without having read everything; why, it says itself.
    child.stdin?.on('error', () => {});
    child.stdin?.end(input);
  });
}

const wordsAt = (text: string, pattern: RegExp): string[] =>
  [...text.matchAll(pattern)].flatMap(([, word]) => word ?? []);

/** None where the print system is absent or stopped. */
export async function systemQueues(): Promise<PrintQueue[]> {
  // Names, states and doors in one: the server stands still whenever a program begins.
  const { text } = await run('lpstat', ['-e', '-p', '-a'], longestMs.find);
  const closed = new Set([...wordsAt(text, /^printer (\S+) disabled/gm), ...wordsAt(text, /^(\S+) not accepting/gm)]);
  return wordsAt(text, /^(\S+)$/gm).map((name) => ({ name, available: !closed.has(name) }));
}

/** Sizes that printers know by name; some take no others. */
const namedSizes = [
  ['A4', 210, 297],
  ['A5', 148, 210],
  ['A6', 105, 148],
  ['Letter', 216, 279],
] as const;

/**
 * Label printers' drivers know these lying the other way only, and would print them sideways. A millimetre more is a size of
 * its own, and stays white.
 */
const sizesKnownTurned = [
  [80, 50],
  [51, 38],
] as const;

function sizeName({ width_mm: width, height_mm: height }: LabelPaper): string {
  const isAbout = (across: number, down: number): boolean =>
    Math.abs(width - across) < 1 && Math.abs(height - down) < 1;
  const named = namedSizes.find(([, across, down]) => isAbout(across, down));
  if (named) return named[0];
  const turned = sizesKnownTurned.find(([across, down]) => isAbout(across, down));
  return `Custom.${width}x${turned ? turned[1] + 1 : height}mm`;
}

/** How label printers find the next label, in the words of their drivers. */
const tracking = { continuous: 'Continuous', gap: 'Web', black_mark: 'Mark' } as const;

export async function printPdf(queue: string, title: string, paper: LabelPaper, pdf: Buffer): Promise<PrintOutcome> {
  const size = sizeName(paper);
  // Printers with a driver of their own heed the one name of the size, the others the other.
  const media = [`media=${size}`, `PageSize=${size}`, `zeMediaTracking=${tracking[paper.detection]}`];
  const options = [...media, 'print-scaling=none'].flatMap((option) => ['-o', option]);
  const { text, failure } = await run('lp', ['-d', queue, '-t', title, ...options], longestMs.print, pdf);
  if (!failure) {
    const [systemJob = ''] = wordsAt(text, /^request id is (\S+)/gm);
    return { status: 'SUBMITTED_TO_OS', message: '', systemJob };
  }
  if (failure.isLate) return { status: 'DELIVERY_UNCERTAIN', message: '电脑的打印服务没有及时回答，请核对是否出纸。' };
  if (failure.isMissing) return { status: 'FAILED_BEFORE_SUBMIT', message: '这台电脑没有安装打印服务。' };
  return { status: 'FAILED_BEFORE_SUBMIT', message: (await isStopped()) ? stopped : refusalText(failure.text) };
}

/** Asked for by itself: the other answers then speak of printers that don’t exist. */
const isStopped = async (): Promise<boolean> => (await run('lpstat', ['-r'])).text.includes('not running');
const stopped = '电脑的打印服务没有运行，请启动打印服务或重启电脑后再打印。';

const isUnknown = (text: string): boolean => /does not exist|unknown destination|invalid destination/i.test(text);

function refusalText(text: string): string {
  if (isUnknown(text)) return '电脑上找不到这台打印机，请在打印机设置里重新选择。';
  if (/not accepting/i.test(text)) return '这台打印机暂时不接收任务，请在电脑的打印机设置里恢复。';
  return `电脑的打印服务没有接受任务：${text.replace(/^lp: (Error - )?/, '').slice(0, 200)}`;
}

/** What printers report, in the order in which somebody should look after it. */
const reports: readonly (readonly [RegExp, string])[] = [
  [/^printer \S+ disabled|paused/im, '打印机已暂停，恢复后会接着打印。'],
  [/media-empty|media-needed|out of paper/i, '打印机缺纸，装好纸后会接着打印。'],
  [/media-jam/i, '打印机卡纸，取出后会接着打印。'],
  [/cover-open|door-open/i, '打印机的盖子没有合上。'],
  [
    /offline|unavailable|not exist|not respond|unreachable|connecting-to-device|timed-out|shutdown/i,
    '打印机没有反应，请检查电源和连线；接通后会接着打印。',
  ],
];

const queueOf = (systemJob: string): string => systemJob.replace(/-\d+$/, '');

const looks = new Map<string, Promise<Answer>>();
const nextLooks = new Map<string, Promise<Answer>>();

async function look(queue: string): Promise<Answer> {
  const present = run('lpstat', ['-l', '-o', queue, '-p', queue]);
  looks.set(queue, present);
  const answer = await present;
  if (looks.get(queue) === present) looks.delete(queue);
  return answer;
}

/**
 * A printer and its jobs. Each look begins a program, and the server stands still for that moment: all who ask during one share
 * the next.
 */
function lookAt(queue: string): Promise<Answer> {
  const present = looks.get(queue);
  if (!present) return look(queue);
  const next =
    nextLooks.get(queue) ??
    present.then(() => {
      nextLooks.delete(queue);
      return look(queue);
    });
  nextLooks.set(queue, next);
  return next;
}

/** Empty once it has everything; null while it is being printed, as far as anybody knows. */
async function obstacleOf(systemJob: string): Promise<string | null> {
  const queue = queueOf(systemJob);
  const { text, failure } = await lookAt(queue);
  if (failure?.isLate) return '电脑的打印服务没有反应，请核对是否出纸；没有的话，请重启电脑。';
  if (failure && (await isStopped())) return stopped;
  if (failure && isUnknown(failure.text)) return '电脑上已经没有这台打印机，没有出纸的价签不会再打印。';
  const lines = text.split(/^(?=\S)/m);
  const waiting = lines.find((line) => line.startsWith(`${systemJob} `));
  if (waiting === undefined) return '';
  // Of a printer that is off, its job tells first.
  const known = [...lines.filter((line) => line.startsWith('printer ')), ...wordsAt(waiting, /^\s+Status: (.+)/gm)];
  return reports.find(([report]) => known.some((line) => report.test(line)))?.[1] ?? null;
}

/** What keeps a job from coming out, for the user; empty when it is out. Whoever has just sent it hears how it went. */
export async function systemNotice(systemJob: string, isJustSent: boolean): Promise<string> {
  for (const since = performance.now(); ; await wait(betweenLooksMs)) {
    const obstacle = await obstacleOf(systemJob);
    if (obstacle !== null) return obstacle;
    if (!isJustSent || performance.now() - since > watchedMs) return '打印机还没有印完这批价签，印完后请刷新状态。';
  }
}

/** Also when the print system doesn't say; a printer that is gone has taken its jobs with it. */
export async function isPaperWaiting(systemJob: string): Promise<boolean> {
  const { text, failure } = await run('lpstat', ['-o', queueOf(systemJob)]);
  if (failure) return !isUnknown(failure.text);
  return wordsAt(text, /^(\S+)/gm).includes(systemJob);
}

/** Takes this one job out of its queue; answers whether it is gone. */
export async function takePaperBack(systemJob: string): Promise<boolean> {
  const [number] = wordsAt(systemJob, /-(\d+)$/g);
  // A printer may be called "12" or "zebra-12", and would lose its job in place of this one. None has a stroke in its name.
  return number !== undefined && !(await run('cancel', [`/-${number}`])).failure;
}
