/*
 * Builds the feedback card and carries a report from draft to receipt. Submitting freezes the form
 * into a pending message, which later attempts repeat unchanged until it's confirmed, finally
 * refused or cleared. Sending, looking up and reading files all run through during, which lets one
 * of them work at a time and drops results that come after a clearing or a change of account. The
 * user's actions check the account first, and draw derives the keys from work, pending and the
 * files.
 */
import { type FeedbackMessage, feedbackLimits } from '../../../contract/release';
import { holdCurrent } from '../../core/current';
import { setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { randomUuid } from '../../core/values/random-uuid';
import { setWorking } from '../../ui/working-button';
import type { FeedbackOptions } from '../services';
import { Attachments } from './attachments';
import { ContactFields } from './contact-fields';
import { cardMarkup } from './markup';
import {
  type FeedbackFields,
  isFinalRefusal,
  isFound,
  isSameFeedback,
  lookUpFeedback,
  pageOptions,
  postFeedback,
  receiptId,
} from './sending';

const kept = '输入和图片已保留';

/** What somebody reports to us, from the first word until the server has it. It lives only as long as the page. */
export class FeedbackCard {
  /**
   * Complete before it's in the page: all look-ups go through this element and not through the
   * document.
   */
  readonly card = document.createElement('details');
  private readonly options: Required<FeedbackOptions>;
  private readonly contact: ContactFields;
  private readonly content: HTMLTextAreaElement;
  private readonly files: Attachments;
  /** Under which account and sign-in the draft was made. */
  private scope: string;
  /** Another one with every clearing: what began before is dropped. */
  private generation = 0;
  /** Sent, and perhaps received: it goes out again as it was, so that the server knows it by its id. */
  private pending: Readonly<FeedbackMessage> | null = null;
  private work: 'sending' | 'reading' | null = null;

  constructor(options: FeedbackOptions) {
    // What the caller gives wins over the page's own. A key given as undefined would win too,
    // since spreading copies it.
    this.options = { ...pageOptions, ...options };
    this.scope = this.options.getScope();
    this.card.id = 'accountFeedbackCard';
    this.card.className = 'card account-action-details interaction-feedback-card account-feedback-card';
    setHtml(this.card, cardMarkup());
    this.contact = new ContactFields(this.card, this.say, () => this.checkScope());
    this.content = this.find('[name="content"]');
    this.files = new Attachments(
      {
        photoInput: this.find('[name="photos"]'),
        videoInput: this.find('[name="video"]'),
        previews: this.find('.feedback-photos'),
      },
      {
        isFree: () => this.isFree(),
        say: this.say,
        draw: () => this.draw(),
        whileReading: (...reading) => this.whileReading(...reading),
      },
    );
    this.listen();
    // Last, because it reads the files and needs the whole markup.
    this.draw();
  }

  /** What the user typed belongs to nobody else. */
  checkScope(): boolean {
    const scope = this.options.getScope();
    if (scope === this.scope) return true;
    const { photos, video } = this.files;
    // Asked before clear() empties everything. A message still pending counts as a draft even if
    // the form is blank.
    const hadDraft = this.contact.text || this.content.value || photos.length || video || this.pending;
    // Taken over at once, so the next check passes. This one still returns false, which stops
    // whatever the user began under the old account.
    this.scope = scope;
    this.clear();
    this.say(hadDraft ? '账号已变化，原反馈草稿已清除。' : '');
    return false;
  }

  clear(): void {
    // Work still running sees by this number that it's out of date. It then leaves work alone, so
    // that is reset here too.
    this.generation += 1;
    this.pending = null;
    this.work = null;
    this.files.clear();
    this.contact.clear();
    this.content.value = '';
    this.draw();
  }

  private find<Found extends HTMLElement>(selector: string): Found {
    const found = this.card.querySelector<Found>(selector);
    if (!found) throw new Error(`The feedback card has no ${selector}.`);
    return found;
  }

  private listen(): void {
    const { files } = this;
    const photoInput = this.find<HTMLInputElement>('[name="photos"]');
    const videoInput = this.find<HTMLInputElement>('[name="video"]');
    // Catches an account that changed while the card was closed.
    this.card.addEventListener('toggle', () => this.card.open && this.checkScope());
    this.find('form').addEventListener('submit', (event) => {
      event.preventDefault();
      void this.submit();
    });
    this.find('[data-feedback-look-up]').addEventListener('click', () => void this.lookUp());
    this.find('[data-feedback-add-photos]').addEventListener('click', () => photoInput.click());
    this.find('[data-feedback-add-video]').addEventListener('click', () => videoInput.click());
    photoInput.addEventListener('change', () => void files.addPhotos());
    videoInput.addEventListener('change', () => void files.chooseVideo());
    this.find('[data-feedback-remove-video]').addEventListener('click', () => files.removeVideo());
    // Listens on the list, since its keys are replaced with every drawing.
    this.find('.feedback-photos').addEventListener('click', ({ target }) => {
      const key = target instanceof Element ? target.closest<HTMLElement>('[data-feedback-remove-photo]') : null;
      if (key) files.removePhoto(Number(key.dataset.feedbackRemovePhoto));
    });
  }

  private async submit(): Promise<void> {
    if (!this.isFree()) return;
    if (!this.scope) return this.say('请先登录账号，再提交反馈。', true);
    // With a message pending the form isn't checked: it isn't what goes out.
    if (!this.pending && !this.isComplete()) return;
    // Only a new message gets a new id. A retry keeps the old one along with its content.
    const message = this.pending ?? Object.freeze({ ...this.fields(), request_id: randomUuid() });
    // Kept before the request starts: if the connection breaks, the server may have it already.
    this.pending = message;
    this.say('正在提交，请不要离开此页…');
    await this.ask(
      () => postFeedback(this.options.request, message),
      (reply) => this.confirm(reply, message),
      (error) => {
        const isFinal = isFinalRefusal(error);
        // A final refusal ends this message, so the next attempt reads the form again. After other
        // errors nobody knows whether it arrived, and it stays.
        if (isFinal) this.pending = null;
        const text = textOf(error, isFinal ? '服务器没有接受这条反馈' : '反馈没有提交成功');
        const next = isFinal ? '' : '；可核对结果或重试原反馈，当前改动不会替换上次提交内容';
        this.say(`${text}。${kept}${next}。`, true);
      },
    );
  }

  private async lookUp(): Promise<void> {
    const message = this.pending;
    if (!this.isFree() || !message) return;
    await this.ask(
      () => lookUpFeedback(this.options.request, message),
      (reply) => {
        // When nothing is found the message stays pending, so it can still be sent again.
        if (isFound(reply)) this.confirm(reply, message);
        else this.say('暂未查到结果。内容和图片已保留，可以重试原反馈。');
      },
      (error) => this.say(`${textOf(error, '没有查到提交结果')}。内容和图片已保留，请稍后再核对。`, true),
    );
  }

  private isComplete(): boolean {
    if (!this.contact.check()) return false;
    if (this.content.value.trim()) return true;
    this.say('请填写问题内容。', true);
    this.content.focus();
    return false;
  }

  private fields(): FeedbackFields {
    // Without a video the message has no such key at all, because spreading null adds nothing.
    const { photos, video } = this.files;
    return {
      contact: this.contact.value,
      content: this.content.value.trim(),
      images: photos.map(({ data }) => data),
      ...(video && { video: video.data }),
      client: this.options.getClient(),
    };
  }

  private confirm(reply: unknown, sent: FeedbackMessage): void {
    // Comes first: if the reply holds no receipt and this throws, the message is still pending and
    // can be retried.
    const id = receiptId(reply);
    this.pending = null;
    // The form can be edited while its message is on the way. It's emptied only if it still says
    // what was sent; otherwise the user keeps the changes.
    if (isSameFeedback(this.fields(), sent)) {
      this.clear();
      this.say(`反馈已提交，谢谢您。编号：${id}。`);
    } else this.say(`反馈已收到，编号：${id}。之后修改的内容没有提交，需要时请再次提交。`);
  }

  private async ask(
    request: () => Promise<unknown>,
    answered: (reply: unknown) => void,
    failed: (error: unknown) => void,
  ): Promise<void> {
    await this.during('sending', async (isCurrent) => {
      try {
        const reply = await request();
        // Inside the try on purpose: an error from handling the reply reaches failed just like one
        // from the request.
        if (isCurrent()) answered(reply);
      } catch (error) {
        if (isCurrent()) failed(error);
      }
    });
  }

  private async whileReading(read: (isCurrent: () => boolean) => Promise<void>, problem: string): Promise<void> {
    await this.during('reading', async (isCurrent) => {
      try {
        await read(isCurrent);
      } catch (error) {
        // The error's own words come first, such as the size limit of a photo; the general problem
        // is for errors without any.
        if (isCurrent()) this.say(errorMessage(error) || problem, true);
      }
    });
  }

  /**
   * Runs one piece of work with the keys disabled. Both callers catch errors within run; one that
   * got out would leave work set and the card busy for good.
   */
  private async during(work: 'sending' | 'reading', run: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const isCurrent = holdCurrent(
      () => this.options.getScope(),
      () => this.scope,
      () => this.generation,
    );
    // Set before anything is awaited, so a second click already finds the card busy.
    this.work = work;
    this.draw();
    await run(isCurrent);
    // If the card was cleared meanwhile, work may belong to something newer and isn't touched. If
    // only the account changed, checkScope does the clearing now.
    if (isCurrent()) {
      this.work = null;
      this.draw();
    } else this.checkScope();
  }

  private isFree(): boolean {
    // More than a question: when the account has changed, asking clears the draft. That check
    // comes first, so it's made even while the card is busy.
    return this.checkScope() && this.work === null;
  }

  /**
   * An arrow function, so it can be handed to the contact fields and the attachments without
   * losing this.
   */
  private readonly say = (text: string, isError = false): void => {
    const line = this.find('.feedback-status');
    line.textContent = text;
    line.hidden = !text;
    line.classList.toggle('error', isError);
  };

  /**
   * Has to be called after every change to work, pending or the files; nothing else brings the
   * keys up to date.
   */
  private draw(): void {
    const { photos, video } = this.files;
    const isBusy = this.work !== null;
    const addPhotos = this.find<HTMLButtonElement>('[data-feedback-add-photos]');
    const lookUp = this.find<HTMLButtonElement>('[data-feedback-look-up]');
    const submit = this.find<HTMLButtonElement>('[type="submit"]');
    const fileKeys = '.feedback-files :is(button, input), [data-feedback-remove-photo], [data-feedback-remove-video]';
    for (const key of this.card.querySelectorAll<HTMLButtonElement | HTMLInputElement>(fileKeys)) key.disabled = isBusy;
    // After the loop, which would otherwise enable this key again at 5 of 5 photos.
    addPhotos.disabled = isBusy || photos.length >= feedbackLimits.photos;
    this.find('[data-feedback-add-photos] span').textContent = `添加照片（${photos.length}/${feedbackLimits.photos}）`;
    this.find('[data-feedback-add-video] span').textContent = video ? '更换视频' : '添加视频';
    this.find('.feedback-video').hidden = !video;
    this.find('[data-feedback-video-name]').textContent = video?.name ?? '';
    lookUp.hidden = !this.pending;
    lookUp.disabled = isBusy;
    setWorking(submit, this.work === 'sending');
    submit.disabled = isBusy;
    // While sending, pending is set as well, so sending is asked first.
    submit.textContent = this.work === 'sending' ? '正在提交…' : this.pending ? '重试原反馈' : '提交反馈';
  }
}

/** Without its full stop: another sentence follows. */
const textOf = (error: unknown, otherwise: string): string => errorMessage(error).replace(/[。.]+$/, '') || otherwise;
