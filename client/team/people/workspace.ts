/*
 * Reads the people of one store from the server and decides when a reply may change the page. A
 * reading goes from reload through #load and request to #take, which either draws it or, while a
 * card is open, lets it wait until the card list reports the last one closed. One lock, set by
 * setChecking, keeps the cards from being used while a reading is under way, has failed or has
 * changed rights. A counter raised by every load makes late replies fall away, and dispose uses it
 * too.
 */
import type { TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { errorStatus } from '../../core/requests/error';
import { createCreator } from '../people-creation/creator';
import type { Creator, CreatorHost } from '../people-creation/creator-host';
import type { PeopleListOptions, TeamRequest } from '../services';
import { AddPlace } from './add-place';
import { CardList } from './card-list';
import { draftList } from './draft-list';
import { FilterBar } from './filter-bar';
import type { CardPlace } from './person-card';
import {
  identityOf,
  isFiltered,
  isWholeList,
  listPath,
  type PeopleFilters,
  rightsChanged,
  samePeople,
} from './replies';
import { openPersonCard } from './reveal';

const outdated = '当前身份已变化，请重新读取';
const beingChecked = '正在核对最新资料，请稍候再试。';

/** What the list says of itself. What others say there is left alone. */
const notes = {
  notRead: '暂未核对最新资料，当前仅查看上次内容。',
  rightsChanged: '人员权限已变化，编辑暂时只读；关闭编辑后重新核对。',
  postponed: '名单有变化，收起打开的资料后显示。',
  unverifiedDevices: '原收银系统的设备暂时没有核对，显示的是上次的资料。',
  draft: '选好门店后，这里显示店内人员。',
};
/**
 * Tells the texts of this class from those of others in the same line: #note clears only the
 * former, and tell leaves them standing when its own text went beside the form.
 */
const ownNotes: readonly (string | null)[] = Object.values(notes);

interface ReloadOptions {
  initialData?: TeamPeopleList | null;
  /** Changes nothing unless it brings something reliable. */
  isBackground?: boolean;
}

interface PeopleQuery {
  readonly path: string;
  readonly filters: PeopleFilters;
}

interface PeopleReply extends PeopleQuery {
  readonly list: TeamPeopleList;
}

const isRefusal = (error: unknown): boolean => [401, 403].includes(errorStatus(error));

/**
 * The people of one store, in one element of the page. While a card is open the list stands still: what comes meanwhile
 * waits until the last one is closed.
 */
export class PeopleWorkspace implements CreatorHost, CardPlace {
  readonly storeId: Id;
  readonly scopeKey: string;
  readonly isDraft: boolean;
  #options: PeopleListOptions;
  readonly #container: HTMLElement;
  readonly #refused: () => void;

  readonly #notice = document.createElement('p');
  readonly #filters = new FilterBar({ search: () => this.#search(), change: () => this.#filterShown() });
  /**
   * Initializers run before the constructor's body and before the arrow fields below, so CardList
   * may keep this reference but must not read storeId, isLive or the like while it is being built.
   */
  readonly #cards = new CardList(this, () => this.#showWaiting());
  readonly #creator: Creator;
  readonly #addPlace: AddPlace;

  /** The newest that is known, whether it is on screen already or not. */
  #list: TeamPeopleList | null = null;
  #shown: (PeopleReply & { readonly text: string }) | null = null;
  #waiting: PeopleReply | null = null;
  #reading: { readonly path: string; readonly promise: Promise<void> } | null = null;
  #loads = 0;
  /**
   * Stays true with no reading under way after a failed one, and while rights have changed under
   * an open card.
   */
  #isChecking = false;
  /** Nothing is under way: the list is read-only because its last reading failed. */
  #hasFailed = false;
  /** Somebody has looked for others while a list was on its way. */
  #isSearchWaiting = false;
  #isDisposed = false;
  #focused: HTMLElement | null = null;
  #madePerson: { readonly identity: Id; isAllowed: boolean } | null = null;

  /** `refused` takes all of it away: another account or store, or no right to see it any more. */
  constructor(container: HTMLElement, options: PeopleListOptions, refused: () => void) {
    this.storeId = options.storeId;
    this.scopeKey = options.scopeKey;
    this.isDraft = options.draftOnly === true;
    this.#options = options;
    this.#container = container;
    this.#refused = refused;
    this.#creator = createCreator(this);

    const root = document.createElement('div');
    root.className = 'team-people-workspace';
    this.#notice.className = 'team-people-notice';
    this.#notice.role = 'status';
    root.append(this.#notice, this.#filters.element, this.#cards.element);
    container.replaceChildren(root);
    this.#addPlace = new AddPlace(container, this.#creator.area, () => this.#offerChoice());
    if (!this.#addPlace.isApart) this.#notice.after(this.#creator.area);
  }

  belongsTo({ storeId, scopeKey, draftOnly = false }: PeopleListOptions): boolean {
    return storeId === this.storeId && scopeKey === this.scopeKey && draftOnly === this.isDraft;
  }

  update(options: PeopleListOptions): void {
    this.#options = options;
  }

  /**
   * Without isCurrent the page counts as current: only an explicit false ends it.
   */
  readonly isLive = (): boolean => !this.#isDisposed && this.#options.isCurrent?.() !== false;
  readonly isChecking = (): boolean => this.#isChecking;
  readonly list = (): TeamPeopleList | null => this.#list;
  readonly connectionMode = (): string => this.#options.getConnectionMode?.() ?? '';

  get renderActions(): PeopleListOptions['renderActions'] {
    return this.#options.renderActions;
  }

  readonly mayCreate = (): boolean =>
    this.#list?.enabled === true && !this.#list.upgrade_required && this.#list.can_create === true;

  readonly request: TeamRequest = async <Reply>(path: string, body?: object): Promise<Reply> => {
    if (!this.isLive()) throw new Error(outdated);
    // Only writes are stopped here: #load sets the lock before it asks, so its own reading must
    // get through.
    if (body && this.#isChecking) throw new Error(beingChecked);
    try {
      const reply = await this.#options.api<Reply>(path, body);
      if (!this.isLive()) throw new Error(outdated);
      return reply;
    } catch (error) {
      if (!this.#isDisposed && (isRefusal(error) || !this.isLive())) this.#refused();
      throw error;
    } finally {
      // A list that was asked for before knows nothing of what was written.
      if (body) this.#reading = null;
    }
  };

  readonly reload = ({ initialData = null, isBackground = false }: ReloadOptions = {}): Promise<void> => {
    const filters = this.#filters.values;
    const path = listPath(this.storeId, filters);
    const known = !isFiltered(filters) && isWholeList(initialData) ? initialData : null;
    const ready = this.isDraft ? draftList : known;
    // Callers with the same filters share one request. A list already at hand doesn't join, since
    // it needs no answer.
    if (!ready && this.#reading?.path === path) return this.#reading.promise;
    const promise = this.#load({ path, filters }, ready, isBackground).finally(() => {
      // A later reload may have put its own reading here, which must stay.
      if (this.#reading?.promise === promise) this.#reading = null;
      this.#offerChoice();
      this.#searchAgain();
    });
    if (!ready) this.#reading = { path, promise };
    return promise;
  };

  async #load(query: PeopleQuery, ready: TeamPeopleList | null, isBackground: boolean): Promise<void> {
    if (!this.isLive()) return;
    this.#loads += 1;
    // A later load or dispose raises the counter, after which isNewest is false for this one.
    const isNewest = holdCurrent(() => this.#loads);
    // Whoever waits for an answer is given this one: the read before it is dropped.
    const isSilent = isBackground && !this.#isChecking;
    // A background reading stays silent only on an unlocked list. On a locked one it outdates the
    // reading that would have released the lock, so it has to answer for the lock itself.
    if (!isSilent) this.setChecking(true);
    try {
      const list = ready ?? (await this.request<TeamPeopleList>(query.path));
      if (!isNewest() || !this.isLive()) return;
      if (!isSilent || list.original_devices_sync === 'verified') this.#take({ ...query, list });
    } catch (error) {
      // An outdated reading fails quietly, except for a refusal, which the caller must learn of
      // even when the workspace has been disposed of meanwhile.
      if (!isNewest() && !isRefusal(error)) return;
      if (!isSilent) {
        this.#note(notes.notRead);
        // Set after setChecking(true), which resets it. The lock stays on, and #search may try
        // again at once.
        this.#hasFailed = true;
      }
      throw error;
    }
  }

  #take(reply: PeopleReply): void {
    const { list, path } = reply;
    if (list.original_devices_sync === 'verified') this.#cards.dropFormerDevices(list);
    const text = JSON.stringify(list);
    const isSame = text === this.#shown?.text && path === this.#shown.path;
    // Set before the branch, because mayCreate, which setChecking asks on both ways, goes by the
    // newest list.
    this.#list = list;
    // A reply equal to the one on screen needn't wait even with a card open: #show then lifts the
    // lock, drops an earlier waiting reply and redraws nothing.
    if (this.#shown && !isSame && this.#cards.openCards.length > 0) this.#postpone(reply, this.#shown);
    else this.#show({ ...reply, text }, isSame);
  }

  #postpone(reply: PeopleReply, shown: PeopleReply): void {
    const { list } = reply;
    this.#waiting = reply;
    this.#cards.tell(list);
    this.#creator.update();
    // Whom the user's own search leaves out hasn't lost anything.
    const isListed = (card: Id) => list.items.some((person) => identityOf(person) === card);
    const cards = this.#cards.openCards.filter((card) => reply.path === shown.path || isListed(card));
    // Compared with what is on screen, not with an earlier waiting reply, so rights that come back
    // as they were unlock the cards again.
    const isChanged = rightsChanged(shown.list, list, cards);
    this.setChecking(isChanged);
    // Same ids in the same order call for no note: the cards have been told of the new list
    // already.
    this.#note(isChanged ? notes.rightsChanged : samePeople(shown.list, list) ? '' : notes.postponed);
    this.#showMadePerson();
  }

  #show(reply: PeopleReply & { text: string }, isSame: boolean): void {
    const { list, filters } = reply;
    this.#waiting = null;
    this.#shown = reply;
    this.setChecking(false);
    this.#note(list.original_devices_sync === 'unavailable' ? notes.unverifiedDevices : '');
    if (isSame) {
      this.#cards.showAll();
      return;
    }
    this.#creator.update();
    this.#filters.element.hidden = this.isDraft;
    this.#cards.element.hidden = this.isDraft;
    if (this.isDraft) {
      this.#note(notes.draft);
      return;
    }
    this.#filters.offerJobs(list.job_options);
    this.#cards.draw(list, filters);
    // Opens her card and forgets her when she is listed. Whoever is allowed but still remembered
    // after this is given up, so that no later reading opens a card unexpectedly.
    this.#showMadePerson();
    // She isn't among them.
    if (this.#madePerson?.isAllowed) this.#madePerson = null;
  }

  #showWaiting(): void {
    if (!this.#waiting || !this.isLive() || this.#cards.openCards.length > 0) return;
    this.#take(this.#waiting);
  }

  /** What can't be relied on right now can be read, not used. */
  setChecking(isChecking: boolean): void {
    // Only the step from open to locked remembers the focus: by a second call the control may have
    // lost it already.
    if (isChecking && !this.#isChecking) this.#focused = this.#focusedControl();
    this.#isChecking = isChecking;
    this.#hasFailed = false;
    this.#container.dataset.checking = String(isChecking);
    // Their own controls keep their own states below this lock.
    this.#cards.element.disabled = isChecking;
    // The bar stays usable under the lock when the shown cards can be searched on the device.
    this.#filters.isLocked = isChecking && !this.#matcher();
    // An unknown list, one that isn't enabled or one that needs an upgrade is no refusal; enabled
    // true with can_create false is.
    const isRefused = this.#list?.enabled === true && !this.#list.upgrade_required && !this.mayCreate();
    this.#addPlace.show({ isRefused, isChecking });
    if (isChecking) return;
    // The lock took it away from whoever was typing.
    if (document.activeElement === document.body) this.#focused?.focus({ preventScroll: true });
    this.#focused = null;
  }

  #focusedControl(): HTMLElement | null {
    const element = document.activeElement;
    const places = [this.#cards.element, this.#creator.area];
    return element instanceof HTMLElement && places.some((place) => place.contains(element)) ? element : null;
  }

  #search(): void {
    // What the device knows is there at once.
    this.#filterShown();
    // Under a lock without a failure the search is kept for #searchAgain, which runs when a
    // reading ends. After a failed reading none is under way, so a new one starts at once.
    this.#isSearchWaiting = this.#isChecking && !this.#hasFailed;
    if (this.#isSearchWaiting) return;
    this.reload().catch(() => {
      // The list says so itself.
    });
  }

  #searchAgain(): void {
    // After a failed reading the list is still locked, so the remembered search isn't sent again
    // by itself.
    if (!this.#isSearchWaiting || this.#isChecking || !this.isLive()) return;
    const known = this.#waiting ?? this.#shown;
    // With wang on screen and luc in the bar the paths differ, and luc is asked for; equal paths
    // mean the search has been answered.
    if (known?.path === listPath(this.storeId, this.#filters.values)) this.#isSearchWaiting = false;
    else this.#search();
  }

  /** Finds people by what the device knows, when nobody can be asked. */
  #matcher() {
    return this.#shown ? window.VarnoTeamBackup?.matchesPerson : undefined;
  }

  #filterShown(): void {
    const matches = this.#isChecking ? this.#matcher() : undefined;
    if (!matches) return;
    const { search, job, status } = this.#filters.values;
    const text = search.trim().toLocaleLowerCase();
    this.#cards.filter((person, isLegacy) => matches(person, text, job, status, isLegacy));
  }

  clearFilters(): void {
    this.#filters.clear();
  }

  /** Beside the form when somebody is filling one in, else above the list. */
  tell(text: string): void {
    const above = this.#addPlace.tell(text) ? '' : text;
    if (above || !ownNotes.includes(this.#notice.textContent)) this.#notice.textContent = above;
  }

  #note(note: string): void {
    if (note || ownNotes.includes(this.#notice.textContent)) this.#notice.textContent = note;
  }

  openCreator(): void {
    if (!this.isLive() || !this.mayCreate()) return;
    if (this.#addPlace.card) this.#addPlace.card.open = true;
    this.#creator.offerChoice();
  }

  closeAddCard(): void {
    if (this.#addPlace.card) this.#addPlace.card.open = false;
  }

  #offerChoice(): void {
    const isWanted = this.#addPlace.card?.open && this.isLive();
    if (isWanted && !this.#isChecking && this.mayCreate()) this.#creator.offerChoice();
  }

  revealLater(person: TeamPersonRecord): void {
    // Her card opens only when two things have come together: the permission from allowReveal and
    // a list that has her.
    this.#madePerson = { identity: identityOf(person), isAllowed: false };
  }

  allowReveal(): void {
    if (this.#madePerson) this.#madePerson.isAllowed = true;
    this.#showMadePerson();
  }

  #showMadePerson(): void {
    if (!this.#madePerson?.isAllowed || !this.#list || this.#isChecking || !this.isLive()) return;
    const card = this.#cards.card(this.#madePerson.identity, this.#list);
    if (!card) return;
    this.#madePerson = null;
    openPersonCard(card, this.#container);
  }

  dispose(): void {
    this.#isDisposed = true;
    this.#loads += 1;
    this.#creator.dispose();
    this.#addPlace.dispose();
    this.#cards.clear();
    delete this.#container.dataset.checking;
  }
}
