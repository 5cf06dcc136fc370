/*
 * Holds the fixed markup of the storage report for both kinds of device. One `report` fragment
 * stands in the phone's card and in the computer's dialog, so the same panel code can drive
 * either. That code finds its elements by their `data-storage` names, which therefore have to
 * agree with the names it looks up.
 */
import { html, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

export const storageTitle = '存储空间';

/**
 * Elements are named by `data-storage`, not by id, and are looked up within the panel. The delete
 * button starts disabled because nothing is chosen yet.
 */
const report = html`<div class="storage-body">
    <p class="storage-summary" data-storage="summary"></p>
    <p class="storage-status" data-storage="status" role="status"></p>
    <div data-storage="list"></div>
    <p class="storage-note" data-storage="closing">按本机可读取文件的大小统计，与系统设置的占用可能不同；不含其他设备。数据库内嵌图片随数据库统计，不重复相加。未核实的备份和正在使用的资料会保留。</p>
  </div>
  <footer data-storage="footer">
    <span class="storage-selection" data-storage="selection">未选择文件</span>
    <button class="key" type="button" data-storage="refresh">刷新占用</button>
    <button class="key" type="button" data-storage="delete" disabled>删除所选</button>
  </footer>`;

/** On the phone the report opens in its card. */
export const phoneCard = html`<section class="card" id="accountStorageCard" aria-labelledby="storageEntryTitle">
  <header class="storage-entry-heading">
    <h3 id="storageEntryTitle">${storageTitle}</h3>
    <div class="account-summary-tools"></div>
  </header>
  <div class="storage-dialog storage-inline-panel" id="storageSpacePanel">
    <p class="storage-loading" data-storage="loading" hidden><i class="busy-ring" aria-hidden="true"></i>正在统计这台设备的存储空间…</p>
    ${report}
  </div>
</section>`;

/**
 * Has the same id as the phone's card, so a page can hold only one of the two. The report itself
 * opens in the dialog.
 */
export const computerCard = html`<section class="card storage-entry" id="accountStorageCard" aria-labelledby="storageEntryTitle">
  <span class="interaction-feedback-icon" aria-hidden="true">${rawHtml(icon('shelf'))}</span>
  <div><h3 id="storageEntryTitle">${storageTitle}</h3><p class="note">柏砚在这台电脑上占用多少空间，哪些旧备份可以删除。</p></div>
  <button class="key" type="button" data-storage="open">查看存储空间</button>
</section>`;

/**
 * Has no `loading` element, so the panel leaves the report in view while it counts and only the
 * status line tells of it.
 */
export const computerDialog = html`<dialog class="dialog-frame storage-dialog" id="storageSpaceDialog" aria-labelledby="storageDialogTitle">
  <header class="dialog-head">
    <h2 id="storageDialogTitle">${storageTitle}</h2>
    <span class="spring"></span>
    <button class="key bare close-sign" type="button" data-storage="close" aria-label="关闭">×</button>
  </header>
  ${report}
</dialog>`;

/**
 * The list is filled each time before the dialog is shown. Focus starts on the cancel button, so
 * pressing Enter right away deletes nothing.
 */
export const confirmationDialog = html`<dialog class="varno-action-dialog storage-confirmation" aria-labelledby="storageConfirmationTitle">
  <div class="varno-action-card ask">
    <header>
      <span class="badge" aria-hidden="true">删</span>
      <div><small>柏砚提示</small><h2 id="storageConfirmationTitle">删除这些文件？</h2></div>
    </header>
    <p>删除后不能恢复。正在使用的资料和最新的备份都会保留。</p>
    <ul data-storage="chosen"></ul>
    <footer>
      <button class="key" type="button" data-storage="cancel" autofocus>取消</button>
      <button class="key main" type="button" data-storage="confirm">确认删除</button>
    </footer>
  </div>
</dialog>`;
