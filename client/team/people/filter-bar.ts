/*
 * Draws the search form above the people and hands its three values out as filters. It filters
 * nothing itself: submitting calls search, input in a field calls change, and the owner then reads
 * values.
 */
import type { TeamPeopleList } from '../../../contract/people';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { createTeamField, type TeamField } from '../fields/field';
import type { PeopleFilters } from './replies';

interface FilterAnswers {
  search(): void;
  /** Something else stands in one of the fields. */
  change(): void;
}

/** Looks for people by what stands on their card, their job and whether they are still there. */
export class FilterBar {
  readonly element = document.createElement('form');
  /**
   * One fieldset holds all the controls, so disabling it locks them together.
   */
  readonly #lock = document.createElement('fieldset');
  readonly #search: TeamField;
  readonly #job: TeamField;
  readonly #status: TeamField;
  #hasJobs = false;

  constructor(answers: FilterAnswers) {
    this.#search = createTeamField('search', '查找人员或设备', { placeholder: '姓名、设备或编号' });
    this.#job = createTeamField('job', '岗位', { choices: [['', '全部岗位']] });
    this.#status = createTeamField('status', '状态', {
      choices: [
        ['', '全部状态'],
        ['active', '在职'],
        ['disabled', '已停用'],
        ['deleted', '已离职'],
      ],
    });
    // Without a type of its own, a button in a form submits it, so a click and the Enter key both
    // end in the submit listener.
    const button = document.createElement('button');
    button.className = 'key';
    setHtml(button, html`${rawHtml(icon('search', 'small'))}查找`);
    this.#lock.append(this.#search.element, this.#job.element, this.#status.element, button);
    this.element.className = 'team-people-filters';
    this.element.noValidate = true;
    this.element.append(this.#lock);
    // Without preventDefault the browser would send the form and load the page anew.
    this.element.addEventListener('submit', (event) => {
      event.preventDefault();
      answers.search();
    });
    // Input events rise from the fields to the form, so one listener serves all three.
    this.element.addEventListener('input', answers.change);
  }

  get values(): PeopleFilters {
    return {
      search: this.#search.control.value,
      job: this.#job.control.value,
      status: this.#status.control.value,
    };
  }

  /**
   * Setting a value from code fires no input event, so change isn't called; the caller has to act
   * on the emptied filters itself.
   */
  clear(): void {
    for (const { control } of [this.#search, this.#job, this.#status]) control.value = '';
  }

  /** Once: what is chosen must not go away under the user. */
  offerJobs(jobs: TeamPeopleList['job_options']): void {
    // The first call wins, even with an empty set of jobs; later ones neither add nor repeat
    // options.
    if (this.#hasJobs) return;
    this.#hasJobs = true;
    this.#job.control.append(...Object.entries(jobs).map(([job, label]) => new Option(label, job)));
  }

  set isLocked(isLocked: boolean) {
    this.#lock.disabled = isLocked;
  }
}
