import type { LegacyPendingEntry, TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { html, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { isOriginalDevice } from '../people-card/account-kind';
import { type CardPlace, createPersonCard, type PersonCard } from './person-card';
import { identityOf, isFiltered, legacyToShow, type PeopleFilters, peopleToShow } from './replies';

type Test = (person: Partial<TeamPersonRecord>, isLegacy: boolean) => boolean;

interface LegacyRow {
  readonly element: HTMLElement;
  readonly person: Partial<TeamPersonRecord>;
}

/** The cards of the people, and the names of those who still wait for a number of their own. */
export class CardList {
  readonly element = document.createElement('fieldset');
  readonly #place: CardPlace;
  readonly #cards = new Map<Id, PersonCard>();
  #legacyRows: LegacyRow[] = [];

  constructor(place: CardPlace, closed: () => void) {
    this.#place = place;
    this.element.className = 'team-people-list';
    // This event doesn't rise, so it is caught on its way down.
    this.element.addEventListener('toggle', closed, true);
  }

  get openCards(): Id[] {
    return [...this.#cards].filter(([, { element }]) => isOpen(element)).map(([identity]) => identity);
  }

  draw(list: TeamPeopleList, filters: PeopleFilters): void {
    const focused = document.activeElement?.closest<HTMLElement>('.team-person-card')?.dataset.personId;
    this.clear();
    for (const person of peopleToShow(list, filters)) this.#add(person, list);
    this.#legacyRows = legacyToShow(list, filters).map(legacyRow);
    this.element.append(...this.#legacyRows.map(({ element }) => element));
    if (!this.element.childElementCount) this.#showNobody(filters);
    // Whoever works with the keyboard goes on where he was.
    if (focused) this.#cards.get(focused)?.element.querySelector('summary')?.focus({ preventScroll: true });
  }

  #showNobody(filters: PeopleFilters): void {
    const none = isFiltered(filters)
      ? blank('blank', '没有符合条件的人员', '换个姓名、岗位或状态再找。')
      : blank('blank', '还没有店内人员', '添加第一位，他就能用自己的编号登录。');
    setHtml(this.element, none);
  }

  #add(person: TeamPersonRecord, list: TeamPeopleList): PersonCard {
    const card = createPersonCard(person, list, this.#place);
    this.#cards.set(identityOf(person), card);
    this.element.append(card.element);
    return card;
  }

  /** The card of one of the people in the list, also when the filters leave her out. */
  card(identity: Id, list: TeamPeopleList): HTMLElement | null {
    const shown = this.#cards.get(identity);
    if (shown) return shown.element;
    const person = list.items.find((item) => identityOf(item) === identity);
    return person ? this.#add(person, list).element : null;
  }

  /** What stands on the cards, while the cards themselves stay. */
  tell(list: TeamPeopleList): void {
    for (const person of list.items) this.#cards.get(identityOf(person))?.tell(person, list);
  }

  /** Devices that the shop's older program no longer has, unless somebody is just changing one. */
  dropFormerDevices({ items }: TeamPeopleList): void {
    const present = new Set(items.filter(isOriginalDevice).map(identityOf));
    for (const [identity, card] of this.#cards) {
      if (!isOriginalDevice(card.person) || present.has(identity) || isOpen(card.element)) continue;
      this.#cards.delete(identity);
      card.dispose();
      card.element.remove();
    }
  }

  /** Hides those who fail the test, until `showAll`. */
  filter(test: Test): void {
    for (const { element, person } of this.#cards.values()) element.hidden = !test(person, false);
    for (const { element, person } of this.#legacyRows) element.hidden = !test(person, true);
  }

  showAll(): void {
    this.filter(() => true);
  }

  clear(): void {
    for (const card of this.#cards.values()) card.dispose();
    this.#cards.clear();
    this.#legacyRows = [];
    this.element.replaceChildren();
  }
}

const isOpen = (card: HTMLElement): boolean => card.matches('[open]') || card.querySelector('details[open]') !== null;

function legacyRow({ display_name, number, job_key, status }: LegacyPendingEntry): LegacyRow {
  const element = document.createElement('p');
  element.className = 'team-person-legacy';
  setHtml(element, html`<b>${display_name}</b> <span>原系统人员，还没有店内编号</span>`);
  return { element, person: { display_name, staff_number: number, job_key: job_key || undefined, status } };
}
