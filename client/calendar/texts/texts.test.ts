import { expect, test } from 'vitest';
import { chinaEventsForYear } from '../model/china-events';
import { argentinaDescriptions } from './descriptions';
import { narratives } from './narratives';
import { argentinaPhotos } from './photos';

test('each Chinese day says what it is and tells its story, but for the one that is all story', () => {
  const events = chinaEventsForYear(2027);
  expect(events.filter(({ description_zh }) => !description_zh)).toEqual([]);
  const untold = events.filter(({ chinese_name }) => !narratives[chinese_name]).map(({ short_name }) => short_name);
  expect(untold).toEqual(['国庆节']);
});

test.each(Object.keys(argentinaPhotos))('%s says what it means for the wages and tells its story', (name) => {
  expect(argentinaDescriptions[name]).toMatch(/工资/);
  expect(narratives[name]).toBeTruthy();
});
