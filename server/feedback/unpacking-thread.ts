import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { feedbackLimits } from '../../contract/release';
import { fileMessage } from '../reading/sent-files';
import { invalidInput, refusalFor } from '../requests/errors';
import { type Fields, fieldsOf } from '../requests/input';
import { filmEnding, photoEnding } from './file-kinds';
import { type SentFeedback, sentBody } from './sent-feedback';

const requestIdForm = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

/** Leaves `feedback.json` and the photos and the film beside it; answers the id of the request. */
function unpack({ place, about }: SentFeedback): Uint8Array {
  const path = join(place, sentBody);
  const fields = readRequest(path);
  const requestId = fields.text('request_id', { pattern: requestIdForm });
  const { contact, content } = feedbackLimits;
  const client = fields.record('client');
  const report = {
    ...about,
    contact: fields.text('contact', { min: 0, max: contact }),
    content: fields.text('content', { max: content, message: `问题内容最多 ${content} 个字` }),
    client: { platform: client.text('platform', { max: 64 }), version: client.text('version', { min: 0, max: 64 }) },
    files: filesOf(fields).map(({ name, content: file }) => {
      write(join(place, name), file);
      return name;
    }),
  };
  write(join(place, 'feedback.json'), `${JSON.stringify(report, null, 2)}\n`);
  rmSync(path);
  return Buffer.from(requestId);
}

function readRequest(path: string): Fields {
  const text = readFileSync(path, 'utf8');
  try {
    return fieldsOf(JSON.parse(text));
  } catch {
    throw invalidInput('请求内容的格式不正确');
  }
}

/** None is opened here: they are only what they begin like, and stay as they were sent. */
function filesOf(fields: Fields): { name: string; content: Buffer }[] {
  const photos = fields.texts('images', feedbackLimits.photos).map((text, index) => {
    const content = Buffer.from(text, 'base64');
    const ending = photoEnding(content);
    if (!ending) throw invalidInput(`第 ${index + 1} 个文件不是照片，请移除后再提交`, 'images');
    return { name: `photo-${index + 1}.${ending}`, content };
  });
  if (!fields.has('video')) return photos;
  const content = Buffer.from(fields.text('video', { max: Number.POSITIVE_INFINITY }), 'base64');
  const ending = filmEnding(content);
  if (!ending) throw invalidInput('这个文件不是视频，请换一个', 'video');
  return [...photos, { name: `video.${ending}`, content }];
}

/** Once it's confirmed, the sender's own copy is gone: a power cut must not take this one. */
const write = (path: string, content: string | Buffer): void => writeFileSync(path, content, { flush: true });

parentPort?.postMessage(
  await fileMessage(() => {
    try {
      return unpack(workerData.data);
    } catch (error) {
      // A full disk, which isn't the file's fault
      throw refusalFor(error) ?? error;
    }
  }),
);
