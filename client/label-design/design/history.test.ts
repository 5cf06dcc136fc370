/*
 * Walks one history through typing, undo and redo to show that changes sharing a name collapse
 * into one step, and that a new change drops what could still be redone.
 */
import { expect, test } from 'vitest';
import { History } from './history';

test('letters of one word are undone together, and what was undone comes back until something else is done', () => {
  const history = new History('');
  for (const text of ['O', 'OF', 'OFERTA']) history.change(text, 'name');
  history.change('OFERTA!', 'price');
  history.undo();
  expect(history.present).toBe('OFERTA');
  history.undo();
  expect([history.present, history.canUndo]).toEqual(['', false]);
  history.redo();
  expect(history.present).toBe('OFERTA');
  // The same field again, but not the same go.
  history.change('OFERTAS', 'name');
  expect(history.canRedo).toBe(false);
  history.undo();
  expect(history.present).toBe('OFERTA');
});
