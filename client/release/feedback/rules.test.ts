/*
 * Checks the limits on what a feedback message may carry: the size a photo is sent in, the size of
 * a video, and the form of a contact. Each table row is one case, placed at or near a border where
 * a small change of the rule would show.
 */
import { expect, test } from 'vitest';
import { videoProblem } from './chosen-files';
import { contactMethods, contactProblem } from './contact-methods';
import { sentSize } from './photo-size';

// 4000 × 1000 is held by the longest side (3200 / 4000 = 0.8), 4000 × 4000 by the pixel count (√(4
// / 16) = 0.5). 40 000 × 1 would shrink to a height of 0.08, which is raised to 1.
test.each([
  [4000, 1000, 3200, 800],
  [4000, 4000, 2000, 2000],
  [3000, 4000, 1732, 2309],
  [640, 480, 640, 480],
  [40_000, 1, 3200, 1],
])('of a photo of %i × %i pixels %i × %i go out', (width, height, sentWidth, sentHeight) => {
  expect(sentSize({ width, height })).toEqual({ width: sentWidth, height: sentHeight });
});

// 48 million pixels exceed the 40 million that may be opened; zero pixels would otherwise be a
// divisor.
test.each([
  [8000, 6000],
  [0, 0],
])('a photo of %i × %i pixels is refused', (width, height) => {
  expect(() => sentSize({ width, height })).toThrow('图片尺寸过大');
});

// The limit itself still passes and one byte more doesn't; an empty file gets the same message.
test.each([
  [30 * 1024 * 1024, ''],
  [30 * 1024 * 1024 + 1, '视频不能超过30MB，请剪短后再选择。'],
  [0, '视频不能超过30MB，请剪短后再选择。'],
])('a video of %i bytes: %s', (size, problem) => {
  // The size is overridden on an empty file, so no 30 MB have to be allocated.
  const video = Object.defineProperty(new File([], 'VIDEO.MP4'), 'size', { value: size });
  expect(videoProblem(video)).toBe(problem);
});

test.each([
  ['whatsapp', '1155667788', true],
  ['whatsapp', '+541155667788', false],
  ['whatsapp', '11 5566 7788', false],
  ['whatsapp', '15566778', false],
  ['whatsapp', '5491155667788', true],
  ['whatsapp', '54911556677889', false],
  ['email', 'tienda@correo.com', true],
  ['email', 'tienda@correo.com.ar', true],
  ['email', 'tienda@correo', false],
  ['email', 'tienda@correo..com', false],
  ['email', 'mi tienda@correo.com', false],
  ['wechat', 'lao chen', true],
])('%s %s: %s', (method, contact, isRight) => {
  // An unknown method key gives an empty list, which fails the comparison instead of passing
  // unnoticed.
  const problems = contactMethods.flatMap((each) => (each.key === method ? [contactProblem(each, contact)] : []));
  expect(problems.map((problem) => problem === '')).toEqual([isRight]);
});
