/*
 * Compares the folder of finished pictures with the drawings that the two photo modules hold, and
 * checks that the 2027 events and the Argentine files name only pictures found there.
 */
import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { chinaEventsForYear } from '../../client/calendar/model/china-events.ts';
import { calendarPhotoFile } from '../../client/calendar/model/texts.ts';
import { argentinaPhotos as argentineFiles } from '../../client/calendar/texts/photos.ts';
import { argentinaPhotos } from './argentina.ts';
import { chinaPhotos } from './china.ts';

test('every day of the calendar shows a drawing that was made', () => {
  const files = readdirSync(fileURLToPath(new URL('../../client/assets/calendar-photos', import.meta.url)));
  const drawn = Object.keys({ ...chinaPhotos, ...argentinaPhotos }).map((name) => `${name}.webp`);
  // Equal both ways: a drawing without its picture fails, and so does a picture whose drawing is
  // gone.
  expect(files.sort()).toEqual(drawn.sort());
  expect(files).toEqual(expect.arrayContaining(chinaEventsForYear(2027).map(calendarPhotoFile)));
  expect(files).toEqual(expect.arrayContaining(Object.values(argentineFiles)));
});
