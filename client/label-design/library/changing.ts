/*
 * Carries out what a user does with the templates in the library. Clicks are caught on the list
 * and on the detail as a whole, and a table leads from the pressed key's word to an action on the
 * chosen template. Changes are saved through `saveTemplate` or `changeTemplates`, with `attempt`
 * around them, and then the list is drawn again. The choice, the lock and the host are shared
 * through `library`.
 */
import type { LabelTemplate } from '../../../contract/label-layout';
import { randomHex } from '../../core/bytes';
import { $ } from '../../core/dom';
import { openDesigner } from '../designer/session';
import { changeTemplates, chosenTemplate, library, saveTemplate } from './library';
import { renderTemplates, showChosen, showNewName } from './list';
import { withoutTemplate } from './records';
import { attempt } from './telling';

const longestName = 60;

function copy(template: LabelTemplate): void {
  const end = ' 副本';
  // Cut before the ending is added: that takes 3 characters, so 57 of the 60 are left for the old
  // name.
  const name = template.name.slice(0, longestName - end.length) + end;
  saveTemplate({ ...structuredClone(template), id: `template-${randomHex()}`, name });
}

async function remove({ id, name }: LabelTemplate): Promise<void> {
  // Remembered before the question; a different key afterwards calls the deletion off.
  const { key } = library;
  const isWanted = await window.LumatraDialog?.confirm({
    icon: '删',
    title: '删除这个模板？',
    message: `“${name}”删除后不能恢复。`,
    confirmText: '删除',
    focusCancel: true,
  });
  // Meanwhile somebody else may have signed in, or labels begun to be printed.
  if (!isWanted || key !== library.key || library.isLocked) return;
  // The listener's `attempt` returned when the question was asked, so what follows needs its own,
  // and its own drawing.
  attempt(() => changeTemplates((record) => withoutTemplate(record, id)));
  renderTemplates();
}

const actions: Readonly<Record<string, (template: LabelTemplate) => unknown>> = {
  makeDefault: ({ id }) => changeTemplates((record) => ({ ...record, defaultId: id })),
  edit: (template) => openDesigner(template, library.host, keepDesign),
  apply: (template) => library.host?.apply(structuredClone(template)),
  copy,
  remove,
};

/** Fails while the page is printing, and when the device doesn't keep it: then the designer stays open. */
function keepDesign(template: LabelTemplate): void {
  // The listener checked the lock when the designer was opened, but printing may have begun since.
  if (library.isLocked) throw new Error('正在打印，请稍候再保存。');
  saveTemplate(template);
  renderTemplates();
}

function rename(field: HTMLInputElement): void {
  const template = chosenTemplate();
  const name = field.value.trim();
  if (template && name && name !== template.name) attempt(() => saveTemplate({ ...template, name }));
  // Looked up again, so that an empty or refused name in the field gives way to the one that is
  // kept.
  const shown = chosenTemplate();
  if (shown) showNewName(shown);
}

export function startChanging(): void {
  $('#templateList')?.addEventListener('click', ({ target }) => {
    const card = target instanceof Element ? target.closest<HTMLElement>('[data-template]') : null;
    if (!card?.dataset.template) return;
    library.chosenId = card.dataset.template;
    showChosen();
  });
  $('#templateDetail')?.addEventListener('click', ({ target }) => {
    const key = target instanceof Element ? target.closest<HTMLElement>('[data-template-do]') : null;
    const template = chosenTemplate();
    const action = actions[key?.dataset.templateDo ?? ''];
    if (!template || !action || library.isLocked) return;
    attempt(() => void action(template));
    // Shows what `copy` and `makeDefault` have changed; `remove` is still waiting for its answer
    // here.
    renderTemplates();
  });
  $<HTMLInputElement>('#templateName')?.addEventListener('change', ({ currentTarget }) => {
    if (currentTarget instanceof HTMLInputElement) rename(currentTarget);
  });
}
