/*
 * Takes the back key's steps on a real page in the browser, trying first a help or dialog, then
 * the active panel, then the place left. The body is built anew before each test, while the
 * listeners on the document and the modules' own notes live on from test to test. The steps learn
 * from click and input events what the user opened or typed, so the tests press and type instead
 * of calling the modules' inner parts. In the compared arrays back() stands before the values it
 * changes, as elements are evaluated from left to right.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { followDepartures, returnToPlaceLeft } from './places-left';
import { followSteps, leaveFrontmost, leaveWithinPage } from './step-back';

/**
 * The first attempt that returns true ends the step, so the panel isn't touched while a dialog is
 * open. The active panel is looked up at each call, since a press may have changed it.
 */
const back = (): boolean => leaveFrontmost() || leaveWithinPage(element('.tab-panel.active')) || returnToPlaceLeft();
const press = (name: string): Promise<void> => userEvent.click(page.getByRole('button', { name }));
const isOpen = (id: string): boolean => element<HTMLDetailsElement>(`#${id}`).open;

beforeAll(() => {
  followSteps();
  followDepartures();
});

/** Its keys do what the real ones do: show one panel, and open or hide what they name. */
beforeEach(() => {
  document.body.innerHTML = `
    <style>.tab-panel:not(.active) { display: none }</style>
    <nav class="tabs"><button class="active" data-shows="list">列表</button><button data-shows="settings">设置</button></nav>
    <button data-shows="settings">连接</button>
    <section class="tab-panel active" id="list">
      <details id="standing" open><summary>常开</summary>1</details>
      <details id="first"><summary>第一</summary><button data-shows="settings">去设置</button></details>
      <details id="second"><summary>第二</summary>2</details>
      <button aria-expanded="false" id="later">稍后</button>
    </section>
    <section class="tab-panel" id="settings">
      <details id="hidden"><summary>别处</summary>3</details>
      <section id="form" data-way-back="#leave" hidden>4</section><button id="leave">查询</button>
    </section>`;
  for (const key of document.querySelectorAll<HTMLElement>('[data-shows]')) {
    key.addEventListener('click', () => {
      // For a key that shows settings, the panel with that id and the tab with that data-shows
      // become active and the others lose the class. So a key outside the nav moves the mark of
      // the tabs as well.
      for (const one of document.querySelectorAll<HTMLElement>('nav button, .tab-panel'))
        one.classList.toggle('active', [one.id, one.dataset.shows].includes(key.dataset.shows));
    });
  }
  element('#leave').addEventListener('click', () => {
    element('#form').hidden = true;
  });
});

test('what the user has opened closes, the last one first, and what stands open stays', async () => {
  // Opened by script in a panel out of sight, so it isn't among the closed controls noted at a
  // press, and no step may close it.
  element<HTMLDetailsElement>('#hidden').open = true;
  // The second press notes that the first part is open, and the step then finds the second one
  // open too. Their order comes from these two looks.
  for (const name of ['第一', '第二']) await userEvent.click(page.getByText(name));
  expect([back(), isOpen('first'), isOpen('second')]).toEqual([true, true, false]);
  expect([back(), isOpen('first')]).toEqual([true, false]);
  expect([back(), isOpen('standing'), isOpen('hidden')]).toEqual([false, true, true]);
});

test('a part that opens only when an answer has come closes as well', async () => {
  const key = element('#later');
  await userEvent.click(key);
  // Plays the late answer: at the press the key was still closed, so the step has to look again to
  // find it open.
  key.ariaExpanded = 'true';
  // Added after the first press, so that press doesn't run it and the step's own click does.
  key.addEventListener('click', () => {
    key.ariaExpanded = 'false';
  });
  expect([back(), key.ariaExpanded, back()]).toEqual([true, 'false', false]);
});

test('whoever was led down to a form sees again what he saw before', async () => {
  element('#list').insertAdjacentHTML(
    'beforeend',
    '<button id="down">往下</button><div style="height: 4000px"></div><details id="far"><summary>远处</summary>5</details>',
  );
  // The press is caught on the document before this handler scrolls, so the position noted is 0,
  // and the step goes back to 0.
  element('#down').addEventListener('click', () => {
    element<HTMLDetailsElement>('#far').open = true;
    element('#far').scrollIntoView();
  });
  await press('往下');
  // Unless the page has really moved, the 0 expected below would prove nothing.
  expect(scrollY).toBeGreaterThan(1000);
  expect([back(), isOpen('far'), scrollY]).toEqual([true, false, 0]);
});

test('whoever was led to another page by a key comes back, and whoever chose its tab stays', async () => {
  // The form in the settings is hidden and so offers no way out. The step falls through to the
  // return to the place left.
  await press('连接');
  expect([back(), element('.tab-panel.active').id, back()]).toEqual([true, 'list', false]);
  await press('设置');
  expect([back(), element('.tab-panel.active').id]).toEqual([false, 'settings']);
});

test('a form that stands in place of others is left by the key that it names', () => {
  element('nav [data-shows="settings"]').click();
  // The visible form names #leave, so the step clicks that button, whose handler hides the form.
  // Once hidden it is no way out any more, and the second call gives false.
  element('#form').hidden = false;
  expect([back(), element('#form').hidden, back()]).toEqual([true, true, false]);
});

test('what somebody has typed into a form that forgets it is given up only by himself', async () => {
  const confirm = vi.fn(async () => false);
  Object.assign(window, { LumatraDialog: { confirm } });
  element('#list').insertAdjacentHTML(
    'beforeend',
    '<form id="edit" data-forgets><input aria-label="名称"><button type="button" data-cancel>取消</button></form>',
  );
  const form = element('#edit');
  form.querySelector('button')?.addEventListener('click', () => {
    form.hidden = true;
  });
  // Input events that aren't trusted don't count as typing, so the field is filled through
  // userEvent and not by script.
  await userEvent.fill(page.getByLabelText('名称'), '蔬菜');
  // The step counts as taken once the question is asked. The answer comes later through a promise,
  // hence the waiting below.
  expect(back()).toBe(true);
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  expect(form.hidden).toBe(false);
  // Holds for the next question alone; after it the mock refuses again.
  confirm.mockResolvedValueOnce(true);
  back();
  await vi.waitFor(() => expect(form.hidden).toBe(true));

  // What is opened anew with the next press holds nothing of it.
  await press('设置');
  await press('列表');
  // The first press above came while the form was out of sight and dropped its field from what was
  // typed. So this step presses the cancel key at once, and the count stays at two: one question
  // refused, one accepted.
  form.hidden = false;
  back();
  expect([form.hidden, confirm.mock.calls.length]).toEqual([true, 2]);
});

test('of two dialogs the inner one closes first, and before it what was opened in it', async () => {
  document.body.insertAdjacentHTML(
    'beforeend',
    '<dialog id="outer"><dialog id="inner"><details id="fold"><summary>更多</summary>5</details></dialog></dialog>',
  );
  const [outer, inner] = [element<HTMLDialogElement>('#outer'), element<HTMLDialogElement>('#inner')];
  outer.showModal();
  // Once the focus is inside, both dialogs contain it. The last such one in document order is
  // taken, which is the inner.
  inner.showModal();
  await userEvent.click(page.getByText('更多'));
  const step = (): boolean[] => [back(), isOpen('fold'), inner.open, outer.open];
  // The first step clicks the summary, as an opened part goes before its dialog; the second closes
  // the inner dialog and the third the outer.
  expect([step(), step(), step()]).toEqual([
    [true, false, true, true],
    [true, false, false, true],
    [true, false, false, false],
  ]);
});
