import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, chownSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { vi } from 'vitest';

const program = '/usr/sbin/cupsd';
/** It lets nobody else begin one. */
export const hasPrintSystem = existsSync(program) && process.getuid?.() === 0;

const run = promisify(execFile);
const user = { name: 'lp', id: 7 };

/** A print system of this test's own, with the drivers of a label printer and of an office printer. */
export class TestPrintSystem {
  private readonly folder = mkdtempSync(join(tmpdir(), 'prints-'));
  private readonly paper = join(this.folder, 'paper');
  private readonly socket = join(this.folder, 'socket');
  private server = this.begin();

  private begin() {
    const folders = ['spool', 'cache', 'state', 'temp', 'root'].map((name) => join(this.folder, name));
    chmodSync(this.folder, 0o755);
    for (const folder of folders) {
      mkdirSync(folder);
      chownSync(folder, user.id, user.id);
    }
    writeFileSync(this.paper, '');
    chownSync(this.paper, user.id, user.id);
    const [spool, cache, state, temp, root] = folders;
    const files = join(this.folder, 'files.conf');
    const settings = join(this.folder, 'cupsd.conf');
    writeFileSync(
      files,
      `FileDevice Yes\nUser ${user.name}\nGroup ${user.name}\nServerRoot ${root}\nRequestRoot ${spool}\nCacheDir ${cache}\n` +
        `StateDir ${state}\nTempDir ${temp}\nAccessLog /dev/null\nPageLog /dev/null\nErrorLog ${join(this.folder, 'log')}\n`,
    );
    writeFileSync(
      settings,
      `Listen ${this.socket}\nBrowsing No\nWebInterface No\nDefaultAuthType None\n` +
        '<Location />\nAllow all\n</Location>\n<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n',
    );
    process.env.CUPS_SERVER = this.socket;
    return spawn(program, ['-f', '-c', settings, '-s', files], { stdio: 'ignore' });
  }

  /** Without a device its paper is what `printed` gives. */
  async addPrinter(name: string, driver: 'zebra' | 'generic', device = `file://${this.paper}`): Promise<void> {
    const options = ['-p', name, '-E', '-v', device, '-m', `drv:///sample.drv/${driver}.ppd`];
    await vi.waitFor(() => run('lpadmin', options), { interval: 50 });
  }

  async removePrinter(name: string): Promise<void> {
    await run('lpadmin', ['-x', name]);
  }

  async pause(name: string): Promise<void> {
    await run('cupsdisable', [name]);
  }

  async resume(name: string): Promise<void> {
    await run('cupsenable', [name]);
  }

  /** A line for each job. */
  async waiting(name: string): Promise<string[]> {
    return (await run('lpstat', ['-o', name])).stdout.split('\n').slice(0, -1);
  }

  /** What the printer was sent, once it has everything. */
  async printed(name: string): Promise<string> {
    const isDone = async (): Promise<void> => {
      if ((await this.waiting(name)).length > 0) throw new Error('Still printing.');
    };
    await vi.waitFor(isDone, { interval: 50 });
    return readFileSync(this.paper, 'latin1');
  }

  async stop(): Promise<void> {
    if (this.server.exitCode !== null || this.server.signalCode !== null) return;
    this.server.kill();
    await once(this.server, 'exit');
  }

  async remove(): Promise<void> {
    await this.stop();
    delete process.env.CUPS_SERVER;
    rmSync(this.folder, { recursive: true, force: true });
  }
}

/** A page as an office printer puts it on paper. */
export async function pageOnPaper(commands: string, dotsPerInch: number): Promise<Uint8Array> {
  const options = [
    '-q',
    '-dSAFER',
    '-dBATCH',
    '-dNOPAUSE',
    '-sDEVICE=pnggray',
    `-r${dotsPerInch}`,
    '-sOutputFile=-',
    '-',
  ];
  const printing = run('gs', options, { encoding: 'buffer', maxBuffer: 50_000_000 });
  printing.child.stdin?.end(commands, 'latin1');
  return new Uint8Array((await printing).stdout);
}

/** The rows of dots that a label printer of this make is told to burn: 1 is black. It has a sign for each repetition. */
export function rowsOnLabel(commands: string): string[] {
  const [, length = '0', dots = ''] = /~DGR:\S+?,\d+,(\d+),([^^~]*)/.exec(commands) ?? [];
  const digits = Number(length) * 2;
  const rows: string[] = [];
  let row = '';
  for (const [, times = '', sign = ''] of dots.matchAll(/([G-Yg-z]*)([0-9A-F,!:])/g)) {
    if (sign === ':') row = rows.at(-1) ?? '';
    else if (sign === ',' || sign === '!') row = row.padEnd(digits, sign === ',' ? '0' : 'F');
    else row += sign.repeat([...times].reduce((sum, letter) => sum + timesOf(letter), 0) || 1);
    if (row.length < digits) continue;
    rows.push(row);
    row = '';
  }
  return rows;
}

/** G to Y stand for 1 to 19, g to z for 20 to 400. */
const timesOf = (letter: string): number =>
  letter < 'a' ? letter.charCodeAt(0) - 70 : (letter.charCodeAt(0) - 102) * 20;
