// Runs before any package exists, so it uses only what Node.js brings.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const modules = join(root, 'node_modules');
const stampFile = join(modules, '.installed.json');

/**
 * Only major and minor are compared as numbers: 20.18.3 gives 20 and 18 and is refused, while
 * 20.19.0 and 22.0.0 pass.
 */
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node.js 20.19 or newer is needed; this is ${process.versions.node}.`);
  process.exit(1);
}

// The paths above must be set before this call, because the functions are hoisted but the
// constants they read are not. The browser step may start Playwright out of node_modules, so the
// packages come first.
installPackages();
if (process.argv.includes('--browser')) {
  installBrowser();
  installPrintSystem();
}

function installPackages() {
  // Two things make installed packages stale: another ABI number of Node.js, which compiled parts
  // depend on, and another package-lock.json, which is compared by its hash.
  const stamp = {
    abi: process.versions.modules,
    lock: createHash('sha256')
      .update(readFileSync(join(root, 'package-lock.json')))
      .digest('hex'),
  };
  const installed = existsSync(stampFile) ? JSON.parse(readFileSync(stampFile, 'utf8')) : null;
  // Without a stamp file the left side compares undefined with the ABI and is false, so the lock
  // of null is never read.
  if (installed?.abi === stamp.abi && installed.lock === stamp.lock) return;

  console.log('Installing packages; the database is compiled once, which can take a minute …');
  const env = { ...process.env };
  const prefix = dirname(dirname(process.execPath));
  // Where the running Node.js brings its headers, native parts are compiled against those:
  // /opt/node/bin/node gives the prefix /opt/node. A folder already set in the environment is
  // kept.
  if (existsSync(join(prefix, 'include/node/node.h'))) env.npm_config_nodedir ??= prefix;
  // Another Node.js needs the native parts built anew; another lock file only what has changed.
  const command = installed?.abi === stamp.abi ? 'install' : 'ci';
  run('npm', [command, '--no-audit', '--no-fund', '--loglevel=error'], env);
  mkdirSync(modules, { recursive: true });
  // Reached only when npm succeeded, since a failure ends the process in run. An interrupted
  // install therefore leaves no matching stamp, and the next start installs again.
  writeFileSync(stampFile, JSON.stringify(stamp));
}

function installBrowser() {
  if (process.env.CHROMIUM_PATH || onPath('chromium-headless-shell')) return;
  // A full browser on the path is good enough to go on with. It turns a failed installation of the
  // headless shell into a printed message instead of an exit.
  const hasSlowerOne = onPath('chromium', 'chromium-browser', 'google-chrome');
  if (isDebianRoot()) {
    console.log('Installing Chromium without windows and a Chinese font for the browser tests …');
    installSystemPackages(['chromium-headless-shell', 'fonts-noto-cjk'], hasSlowerOne ? () => {} : exit);
    return;
  }
  if (hasSlowerOne) return;
  run(
    process.execPath,
    [join(modules, 'playwright/cli.js'), 'install', 'chromium', 'chromium-headless-shell'],
    process.env,
  );
}

/** One test prints labels; where there is no print system, it is left out. */
function installPrintSystem() {
  if (!isDebianRoot() || existsSync('/usr/sbin/cupsd')) return;
  console.log('Installing a print system for the tests of label printing …');
  installSystemPackages(['--no-install-recommends', 'cups', 'cups-client', 'cups-filters'], () => {});
}

function isDebianRoot() {
  // Windows has no getuid; the optional call then gives undefined, which is not 0, and the answer
  // is false.
  return existsSync('/etc/debian_version') && process.getuid?.() === 0;
}

function installSystemPackages(packages, fail = exit) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  // With a fail that returns, a failed update does not stop the install after it, which can still
  // succeed from the package lists already there.
  run('apt-get', ['update', '-qq'], env, fail);
  run('apt-get', ['install', '-y', '-qq', ...packages], env, fail);
}

function onPath(...names) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) =>
    names.some((name) => {
      try {
        accessSync(join(folder, name), constants.X_OK);
        return true;
      } catch {
        return false;
      }
    }),
  );
}

function run(command, args, env, fail = exit) {
  // On Windows npm is a command script, which spawnSync can start only through a shell.
  const shell = process.platform === 'win32' && command === 'npm';
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    env,
    shell,
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  // The status is null when the command could not be started or a signal ended it, so both count
  // as failures. Only the first also brings an error message.
  if (status === 0) return;
  console.error(`${command} ${args.join(' ')} failed${error ? `: ${error.message}` : ''}.`);
  fail();
}

function exit() {
  process.exit(1);
}
