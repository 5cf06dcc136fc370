/*
 * Builds the button and the dialog for the waiting saves and puts both into the page, without
 * opening or filling anything. The caller gets the two elements back; the lists, the summary and
 * the progress line are empty or fixed places that are found by the ids and data attributes in the
 * markup.
 */
import { html, setHtml } from '../../core/dom';

/** The list of waiting saves as a page of its own, and the button that opens it. */

const help = `这些修改已保留在这台手机，电脑确认后才算同步成功。

待同步：连接恢复后继续提交。
自动重试：网络中断时重试原来的保存，不会另存一份。
待核对：保存结果尚未确认，或资料、权限有变化，需要先核对。

打印状态可点商品旁的“详情”查看；重试保存不会重复执行已发送的打印。`;

/**
 * The ids also tie the markup together: aria-controls on the help key names the hidden help text,
 * and the dialog takes its label from the heading. Renaming one means renaming its partner.
 */
const markup = html`<header class="dialog-head">
    <h2 id="productSaveQueueTitle">待同步商品</h2>
    <button class="key bare" type="button" data-save-help aria-expanded="false" aria-controls="productSaveQueueHelp">说明</button>
    <span class="spring"></span>
    <button class="key bare close-sign" type="button" data-save-close aria-label="关闭">×</button>
  </header>
  <div class="save-page-content">
    <p id="productSaveQueueSummary">已保留在这台手机。网络中断会自动重试原保存，电脑确认后才算成功；资料冲突或权限问题需核对。</p>
    <button class="key main wide" type="button" id="productSaveQueueRetryAll">一键重试同步</button>
    <p id="productSaveQueueProgress" aria-live="polite"></p>
    <p class="pending-save-notes" id="productSaveQueueHelp" hidden>${help}</p>
    <ul class="pending-saves" id="productSaveQueueJobs"></ul>
    <h3 class="pending-saves-heading" id="productSaveQueueDraftsTitle" hidden>手机暂存的修改</h3>
    <ul class="pending-saves" id="productSaveQueueDrafts"></ul>
    <div id="productSaveQueueEmpty"></div>
  </div>
  <footer id="productSaveQueueFoot" hidden><button class="key wide" type="button" data-save-drafts>查看</button></footer>`;

export interface PendingSavesPage {
  button: HTMLButtonElement;
  dialog: HTMLDialogElement;
}

/**
 * Meant to be called once, since each call adds another button and dialog with the same ids.
 */
export function buildPendingSavesPage(): PendingSavesPage {
  const button = document.createElement('button');
  // Starts hidden; whoever receives it has to show it.
  Object.assign(button, { id: 'productSaveQueueStatus', type: 'button', className: 'save-queue-status', hidden: true });
  const main = document.querySelector('#main');
  // After the tabs for whoever goes there by keyboard; for the eye it stands at the foot of the screen.
  if (main) main.before(button);
  else document.body.append(button);
  const dialog = document.createElement('dialog');
  dialog.id = 'productSaveQueue';
  dialog.className = 'dialog-frame save-page';
  dialog.setAttribute('aria-labelledby', 'productSaveQueueTitle');
  setHtml(dialog, markup);
  document.body.append(dialog);
  return { button, dialog };
}
