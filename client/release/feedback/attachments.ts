/*
 * Keeps the photos and the video chosen for a report and draws their previews. What the user does
 * goes ahead only while the card is free. Files are then read inside the card's whileReading,
 * whose isCurrent is asked after each read, so that nothing read for a cleared draft is added. The
 * card looks at photos and video when it draws, compares or sends.
 */
import { feedbackLimits } from '../../../contract/release';
import { html, setHtml } from '../../core/dom';
import {
  type FeedbackPhoto,
  type FeedbackVideo,
  preparePhoto,
  readVideo,
  releasePhoto,
  videoProblem,
} from './chosen-files';
import { photoMarkup } from './markup';

/**
 * Counted before Base64, which adds a third: 16 MiB here are over 21 MiB in the message.
 */
const mostPhotoBytes = 16 * 1024 * 1024;

type IsCurrent = () => boolean;

/** What the card does for its files. */
interface Card {
  /** Nothing else runs, and it's still the same account's card. */
  isFree(): boolean;
  say(text: string, isError?: boolean): void;
  /** Its keys say how many files there are. */
  draw(): void;
  /** Its keys wait until the files have been read. */
  whileReading(read: (isCurrent: IsCurrent) => Promise<void>, problem: string): Promise<void>;
}

interface Elements {
  photoInput: HTMLInputElement;
  videoInput: HTMLInputElement;
  previews: HTMLElement;
}

/** The photos and the video that go with what somebody reports. */
export class Attachments {
  photos: readonly FeedbackPhoto[] = [];
  video: FeedbackVideo | null = null;

  constructor(
    private readonly elements: Elements,
    private readonly card: Card,
  ) {}

  async addPhotos(): Promise<void> {
    if (!this.card.isFree()) return;
    const files = takeFiles(this.elements.photoInput);
    // A choice goes in whole or not at all: with 3 there and 3 more chosen, a limit of 5 adds
    // none.
    if (this.photos.length + files.length > feedbackLimits.photos)
      return this.card.say(`最多添加 ${feedbackLimits.photos} 张照片，这次没有添加。`, true);
    await this.card.whileReading(async (isCurrent) => {
      for (const file of files) {
        const photo = await preparePhoto(file);
        // This photo never got into the list, so clear() can't release its address.
        if (!isCurrent()) return releasePhoto(photo);
        this.add(photo);
      }
    }, '照片没有添加成功，请重新选择。');
  }

  removePhoto(index: number): void {
    const photo = this.photos[index];
    if (!photo || !this.card.isFree()) return;
    releasePhoto(photo);
    this.photos = this.photos.filter((other) => other !== photo);
    this.drawPhotos();
  }

  async chooseVideo(): Promise<void> {
    if (!this.card.isFree()) return;
    const [file] = takeFiles(this.elements.videoInput);
    if (!file) return;
    const problem = videoProblem(file);
    if (problem) return this.card.say(problem, true);
    this.card.say('正在读取视频…');
    await this.card.whileReading(async (isCurrent) => {
      const video = await readVideo(file);
      if (!isCurrent()) return;
      // Replaced only now: if reading fails, the earlier video stays.
      this.video = video;
      this.card.say('');
    }, '视频读取失败，请重新选择。');
  }

  removeVideo(): void {
    if (!this.card.isFree()) return;
    this.video = null;
    this.card.draw();
  }

  clear(): void {
    this.photos.forEach(releasePhoto);
    this.photos = [];
    this.video = null;
    this.elements.photoInput.value = '';
    this.elements.videoInput.value = '';
    this.drawPhotos();
  }

  private add(photo: FeedbackPhoto): void {
    // The sum starts with the new photo. Throwing ends the loop in addPhotos: photos before this
    // one stay, those after it aren't read.
    if (this.photos.reduce((sum, { bytes }) => sum + bytes, photo.bytes) > mostPhotoBytes) {
      releasePhoto(photo);
      throw new Error('照片加起来超过16MB，请移除几张或换小一些的。');
    }
    this.photos = [...this.photos, photo];
    this.drawPhotos();
  }

  private drawPhotos(): void {
    // Comes before the card's draw, which also disables the new remove keys while files are being
    // read.
    setHtml(this.elements.previews, html`${this.photos.map(photoMarkup)}`);
    this.card.draw();
  }
}

/** The field is empty from then on, so that the same files can be chosen again. */
function takeFiles(input: HTMLInputElement): File[] {
  // Copied first, because emptying the field takes its files away.
  const files = [...(input.files ?? [])];
  input.value = '';
  return files;
}
