import { contextModel } from '../movement/context';
import { drawInDialog, drawOnPhone } from '../movement/drawing';
import { placeText } from '../movement/places';
import { exactMoney, percentText } from '../movement-money/amounts';
import { deductionsModel } from '../movement-money/deductions';
import { feeRate, releaseModel } from '../movement-money/release';
import { closeMovementPage, isMovementPageOpen, openMovementPage } from './page';

/** Each of these names stands for a part of what is said of a movement. Whichever is called, the whole is drawn. */
export function startMovementPage(): void {
  window.VarnoMPDetail = {
    open: openMovementPage,
    close: closeMovementPage,
    isOpen: isMovementPageOpen,
    money: exactMoney,
  };
  window.VarnoMPDetailContext = Object.freeze({ model: contextModel, mount: drawOnPhone, mountDesktop: drawInDialog });
  window.VarnoMPDeductions = Object.freeze({ percent: percentText, model: deductionsModel, mount: drawOnPhone });
  window.VarnoMPCardDetail = Object.freeze({ mount: drawOnPhone });
  window.VarnoMPDetailLocations = Object.freeze({
    display: placeText,
    mount: drawOnPhone,
    mountDesktop: drawInDialog,
  });
  window.VarnoMPReleaseTiming = Object.freeze({ model: releaseModel, feeRate, mount: drawAgain });
}

/** Into the phone's page or the computer's dialog, whichever it stands in. */
const drawAgain: typeof drawInDialog = (body, payment) =>
  (body?.id === 'mpDetailBody' ? drawInDialog : drawOnPhone)(body, payment);
