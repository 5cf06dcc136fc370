/*
 * Builds and shows the modal dialog that offers the local backup, reminds the user that it is in
 * use, or lists what to check when there is none. The options decide the title, message, warning
 * and keys; the markup marks its keys with `data-answer`, and one click listener reads the answer
 * from there. Clicks, Escape, a closing from outside and the caller's `close` all end in the same
 * function, which settles the promise and removes the dialog. The dialog is built at once but
 * opens only after a pause in typing, and may be answered before that.
 */
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { snapshotFacts } from '../in-use/snapshot-facts';
import type { BackupChoiceDialog, BackupChoiceDialogOptions } from '../services';
import { afterTyping } from './typing-pause';

type Answer = 'backup' | 'retry' | 'close';

/** The page's other waiting dialogs give way to this one. */
const openingEvent = 'lumatradatabasebackupopening';

const checks = [
  {
    sign: 'host',
    text: '数据库电脑：请确认电脑已开机，网线没有脱落或 Wi-Fi 已连接。 同时确认柏砚数据库主机程序正在运行，商品数据库服务正常。',
  },
  { sign: 'web', text: '网络：请确认这台手机或电脑已连上网线或 Wi-Fi，并且能正常上网。' },
  {
    sign: 'lock',
    text: '远程访问：请确认店主已为你开通远程访问权限。使用手机流量时，流量要打开且不能欠费停机；使用其他 Wi-Fi 时，该 Wi-Fi 要能正常上网。',
  },
  { sign: 'info', text: '检查好以后请重新连接。仍然连不上时，请联系店主。' },
] as const;

/**
 * Numbers the dialogs so that their element ids differ even when two exist at once.
 */
let opened = 0;

/**
 * The caller's title counts only where there is no backup; a backup in use has its own title
 * before anything else is looked at.
 */
function titleOf({ backup, backupInUse, title }: BackupChoiceDialogOptions): string {
  if (backupInUse) return '正在使用本机备份';
  return (!backup && title) || '商品数据库没有响应';
}

/**
 * Both forms carry the given id, because the dialog's description points to it.
 */
function messageOf({ backup, message }: BackupChoiceDialogOptions, id: string): Markup {
  if (!backup) {
    return html`<p id="${id}">${message || '这台设备上没有可用的商品备份。请检查下面几项，然后重新连接。'}</p>`;
  }
  const { time, products } = snapshotFacts(backup);
  return html`<p class="lumatra-backup-choice-details" id="${id}">本机有 <b>${time}</b> 的备份，共 <b>${products}</b> 种商品。</p>`;
}

/**
 * Without a backup there is nothing to choose, so the single key gives the same answer as the
 * cross.
 */
function keysOf({ backup, backupInUse }: BackupChoiceDialogOptions): Markup {
  if (!backup) return html`<button class="primary key main" type="button" data-answer="close">我知道了</button>`;
  return html`<button class="secondary key" type="button" data-answer="retry">重新连接</button>
    <button class="primary key main" type="button" data-answer="backup">${backupInUse ? '继续使用备份' : '使用备份'}</button>`;
}

/** Phones keep what is changed meanwhile, where the user may change products. */
const outlook = (): string =>
  services.offlineProductDraftScope() ? '修改会先保存在手机里，连上后自动同步。' : '重新连接以前只能查看，不能修改。';

function buildDialog(options: BackupChoiceDialogOptions): HTMLDialogElement {
  opened += 1;
  const id = `lumatraBackupChoice${opened}`;
  // The warning exists only while the backup is in use, and its id must be left out otherwise. The
  // third dialog with a mere offer is described by `lumatraBackupChoice3Message
  // lumatraBackupChoice3Checks`.
  const described = [`${id}Message`, options.backupInUse && `${id}BackupWarning`, `${id}Checks`].filter(Boolean);
  const dialog = document.createElement('dialog');
  dialog.className = 'dialog-frame lumatra-backup-choice';
  dialog.setAttribute('aria-labelledby', `${id}Title`);
  dialog.setAttribute('aria-describedby', described.join(' '));
  setHtml(
    dialog,
    html`<div class="lumatra-backup-choice-card">
      <div class="lumatra-backup-choice-content">
        <span class="lumatra-backup-choice-warning" aria-hidden="true">!</span>
        <header>
          <h2 id="${id}Title">${titleOf(options)}</h2>
          <button class="lumatra-backup-choice-close key bare close-sign" type="button" data-answer="close" aria-label="关闭">×</button>
        </header>
        ${messageOf(options, `${id}Message`)}
        ${
          options.backupInUse &&
          html`<p class="lumatra-backup-choice-backup-warning" id="${id}BackupWarning">现在看到的是备份里的资料，价格和库存可能已经变化。${outlook()}</p>`
        }
        <p class="lumatra-backup-choice-quiet">点右上角的连接状态，可以随时重新连接。</p>
        <details class="lumatra-backup-choice-checks" id="${id}Checks">
          <summary>连不上时检查这几项</summary>
          <ul>
            ${checks.map(
              ({ sign, text }) =>
                html`<li><span class="lumatra-backup-choice-check-icon">${rawHtml(icon(sign, 'small'))}</span><span>${text}</span></li>`,
            )}
          </ul>
        </details>
      </div>
      <footer>${keysOf(options)}</footer>
    </div>`,
  );
  return dialog;
}

function answerOf(target: EventTarget | null, dialog: HTMLDialogElement): Answer | null {
  // The browser reports a click on the backdrop with the dialog itself as its target; clicks on
  // the content have an inner element.
  if (target === dialog) return 'close';
  // The click may land on something inside a key, so the search goes upwards from there.
  const control = target instanceof Element ? target.closest<HTMLElement>('[data-answer]') : null;
  const answer = control?.dataset.answer;
  return answer === 'backup' || answer === 'retry' || answer === 'close' ? answer : null;
}

/** Offers the backup, or says that one is in use; without one it helps to find out why the database is missing. */
export function presentDialog(options: BackupChoiceDialogOptions): BackupChoiceDialog {
  const dialog = buildDialog(options);
  let settle: (given: Answer) => void = () => {};
  const result = new Promise<Answer>((resolve) => {
    // The promise runs this function at once, so `settle` is the real one before any listener is
    // added.
    settle = resolve;
  });
  let isAnswered = false;
  // May run more than once: closing an open dialog fires `close`, which calls this again with
  // 'close'. The promise keeps its first answer, so a choice of 'backup' stays 'backup'.
  const answer = (given: Answer): void => {
    isAnswered = true;
    settle(given);
    if (dialog.open) dialog.close();
    dialog.remove();
  };
  dialog.addEventListener('click', ({ target }) => {
    const given = answerOf(target, dialog);
    if (given) answer(given);
  });
  dialog.addEventListener('cancel', (event) => {
    // The browser's own closing is held back, and `answer` closes and removes the dialog instead.
    event.preventDefault();
    answer('close');
  });
  // Covers a dialog that is closed without passing through `answer`; otherwise the caller would
  // wait for ever.
  dialog.addEventListener('close', () => answer('close'));

  afterTyping(() => {
    // The question may have been settled while the user was still typing.
    if (isAnswered) return;
    // Listeners run before `dispatchEvent` returns, so they can make room before this dialog
    // opens.
    document.dispatchEvent(new CustomEvent(openingEvent));
    // `showModal` throws for a dialog that isn't in the document, so it is appended first.
    document.body.append(dialog);
    dialog.showModal();
    // With a backup the focus goes to reconnecting, so a hasty Enter doesn't switch to old data or
    // confirm it.
    const first = dialog.querySelector<HTMLElement>(options.backup ? 'footer .secondary' : 'footer .primary');
    first?.focus({ preventScroll: true });
  });
  return { result, close: () => answer('close') };
}
