import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { handleDeviceAddCardToggle } from './add-card';

const listCard = (): HTMLDetailsElement | null => $('#storeDeviceListCard');
const addCard = (): HTMLDetailsElement | null => $('#storeDeviceAddCard');

/** Cards that whoever opened them has filled already carry `data-skip-load` for one opening. */
function handleListCardToggle({ target }: Event): void {
  const card = listCard();
  if (!card || target !== card) return;
  if (card.dataset.skipLoad !== undefined) {
    delete card.dataset.skipLoad;
    return;
  }
  if (card.open && state.teamTarget === 'staff') services.loadStaffWorkspace().catch(showFailure);
}

async function refresh(button: HTMLButtonElement): Promise<void> {
  setWorking(button, true);
  await services.loadStaffWorkspace({ force: true }).catch(showFailure);
  setWorking(button, false);
}

/** Another store, other rights, or the line is back: whoever looks at the page sees what holds now. */
function followConnection(): void {
  const isLookedAt = listCard()?.checkVisibility() && (listCard()?.open || addCard()?.open);
  const verified = state.staffWorkspaceVerifiedStore;
  const isVerified = verified?.scopeKey === services.teamPanelScope() && !verified.lacksDevices;
  if (!isLookedAt || isVerified || state.staffWorkspaceRead) return;
  services.loadStaffWorkspace({ force: true }).catch(() => {
    // The page says itself what went wrong.
  });
}

export function bindWorkspace(): void {
  listCard()?.addEventListener('toggle', handleListCardToggle);
  addCard()?.addEventListener('toggle', handleDeviceAddCardToggle);
  $<HTMLButtonElement>('#refreshStoreStaff')?.addEventListener('click', ({ currentTarget }) => {
    if (currentTarget instanceof HTMLButtonElement) void refresh(currentTarget);
  });
  window.addEventListener('varno:catalog-connected', followConnection);
}
