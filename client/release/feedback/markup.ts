/*
 * Builds the HTML of the feedback card and of one chosen photo in its list. Both functions turn
 * their input into markup and keep no state, so whatever calls them has to attach behaviour and
 * refill what changes. The `data-feedback-*` attributes, field names and classes are the points
 * other code can take hold of. Several buttons start without a label and several parts start
 * hidden, so the card isn't complete until those are set.
 */
import { feedbackLimits } from '../../../contract/release';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { FeedbackPhoto } from './chosen-files';
import { anyContact, contactMethods } from './contact-methods';

/**
 * Both icons are rendered once, when the module loads, and the same result is put into each place
 * that needs it.
 */
const down = rawHtml(icon('down', 'small'));
const plus = rawHtml(icon('plus', 'small'));

/**
 * `novalidate` turns off the browser's own checks at submission, so problems have to be found and
 * shown by code. The content limit comes from the contract and follows it, while the contact limit
 * is fixed here at 150. The dialog stands outside the form and its buttons are of type `button`,
 * so choosing a method can't submit. Each method starts with `aria-pressed="false"`; the markup
 * marks none as chosen.
 */
export const cardMarkup = (): Markup => html`
  <summary>
    <span class="interaction-feedback-icon" aria-hidden="true">馈</span>
    <h3>意见反馈</h3>
    <span class="fold-toggle" aria-hidden="true"><span>展开</span><span>收起</span>${down}</span>
  </summary>
  <form class="account-form" novalidate>
    <p class="note">遇到问题或有想法，请告诉我们。照片和视频能帮我们更快找到原因。</p>
    <div class="field">
      <span class="cap">怎么联系您</span>
      <div class="feedback-contact">
        <button class="key" type="button" data-feedback-method aria-haspopup="dialog"><span>${anyContact.label}</span>${down}</button>
        <input class="box" name="contact" maxlength="150" autocomplete="off" aria-label="联系方式">
      </div>
    </div>
    <label class="field">
      <span class="cap">问题内容</span>
      <textarea class="box" name="content" rows="4" maxlength="${feedbackLimits.content}" placeholder="在哪一页、做了什么、看到了什么"></textarea>
    </label>
    <div class="feedback-files">
      <button class="key" type="button" data-feedback-add-photos>${plus}<span></span></button>
      <button class="key" type="button" data-feedback-add-video>${plus}<span></span></button>
      <input type="file" name="photos" accept="image/jpeg,image/png,image/webp,image/heic,image/heif,image/avif,.heic,.heif,.avif" multiple hidden aria-label="照片">
      <input type="file" name="video" accept=".mp4,.mov,video/mp4,video/quicktime" hidden aria-label="视频">
    </div>
    <ul class="feedback-photos"></ul>
    <p class="feedback-video" hidden><span data-feedback-video-name></span><button class="key bare" type="button" data-feedback-remove-video>移除视频</button></p>
    <p class="feedback-status" role="status" data-about-field hidden></p>
    <div class="account-form-keys">
      <button class="key" type="button" data-feedback-look-up hidden>核对结果</button>
      <button class="key main" type="submit"></button>
    </div>
  </form>
  <dialog class="varno-action-dialog" aria-label="选择联系方式">
    <div class="varno-action-card choice-card">
      <header>
        <h2>选择联系方式</h2>
        <button class="key bare close-sign" type="button" aria-label="关闭">×</button>
      </header>
      <ul class="choice-list">${contactMethods.map(
        ({
          key,
          label,
          symbol,
        }) => html`<li><button class="choice" type="button" data-contact-method="${key}" aria-pressed="false">
          <span class="feedback-method"><i aria-hidden="true">${symbol}</i><b>${label}</b></span>${rawHtml(icon('check'))}
        </button></li>`,
      )}</ul>
    </div>
  </dialog>`;

/**
 * The index counts from 0 in `data-feedback-remove-photo` and from 1 in the words: index 0 reads
 * “照片 1”. Removing a photo shifts the ones behind it, so the list must be drawn again before
 * another removal. With an empty `url` the file name stands in for the picture.
 */
export const photoMarkup = ({ url, name }: FeedbackPhoto, index: number): Markup => html`<li>
  ${url ? html`<img src="${url}" alt="照片 ${index + 1}">` : html`<span>${name}</span>`}
  <button class="key dense" type="button" data-feedback-remove-photo="${index}" aria-label="移除照片 ${index + 1}">移除</button>
</li>`;
