/*
 * Plays the store's server for the tests by answering window.fetch from memory. Its one job goes
 * from RENDERED to SUBMITTING when it is taken, and then to the status that the phone reports.
 * What it hears is written down in order, and the switches for the line let a question or just its
 * answer get lost.
 */
import { vi } from 'vitest';
import { csrfCookie } from '../../contract/core';
import {
  type ItemConfirmation,
  type LabelDots,
  type LabelPrintJob,
  labelPrintPath,
  type PhonePaper,
  type PhoneResult,
  type PrinterProfile,
} from '../../contract/label-print';

export const beltProfile: PrinterProfile = {
  ...{ id: 'belt-profile', version: '1', target_kind: 'ANDROID_BLUETOOTH', target_device_id: 'phone', queue_name: '' },
  ...{ protocol: 'TSPL', bluetooth_address: 'dc:0d:30:52:a1:4f', can_print: true, blocked_reason: '' },
  paper: {
    ...{ width_mm: 40, height_mm: 30, margin_mm: 1, dpi: 203, orientation: 'portrait', detection: 'gap', gap_mm: 2 },
  },
  fonts: { name: 6, price: 12, specification: 5 },
};

/**
 * One bit for each dot: 320 dots are 40 bytes a row, and 240 rows make the 9600 bytes, all bits
 * set. At about 8 dots per millimetre this fills the 40 by 30 paper.
 */
export const whiteLabel: LabelDots = { width: 320, height: 240, white_bits_base64: btoa('\xff'.repeat(9600)) };

/** The store's server, with one job of three products. */
export class Store {
  /** What it was told, in this order: "take", "DELIVERY_UNCERTAIN", "confirm 2". */
  readonly heard: string[] = [];
  isLineDown = false;
  /** The line breaks as soon as the phone has taken the job. */
  breaksOnceTaken = false;
  /** So many answers don't arrive, although the questions did. */
  lostAnswers = 0;
  #takeId = '';
  #job: LabelPrintJob = {
    ...{ id: 'job-1', profile: beltProfile, status: 'RENDERED', products: [], problem: '' },
    ...{ confirmation_sync_pending: false, result_sync_pending: false },
    items: ['a', 'b', 'c'].map((barcode) => ({
      ...{ item_id: `item-${barcode}`, barcode, status: 'RENDERED', copies: 2, confirmed_copies: 0 },
    })),
  };

  constructor() {
    // biome-ignore lint/suspicious/noDocumentCookie: the app reads it back at once
    document.cookie = `${csrfCookie}=token`;
    vi.spyOn(window, 'fetch').mockImplementation(async (address, request) => {
      // Thrown before the answer is worked out, so the server has heard nothing.
      if (this.isLineDown) throw new TypeError('Failed to fetch');
      const body = request?.body ? JSON.parse(String(request.body)) : null;
      const reply = this.#answer(String(address).slice(labelPrintPath.length), body);
      // Here the question has been heard and has had its effect; just the answer is lost. The body
      // is looked at first, so requests without one don't lower the count.
      if (body && this.lostAnswers-- > 0) throw new TypeError('Failed to fetch');
      return Response.json(reply);
    });
  }

  #answer(path: string, body: unknown): unknown {
    if (path === 'jobs/job-1') return this.#job;
    if (path === 'jobs/job-1/phone-take') return this.#take(body as { take_id: string });
    if (path === 'jobs/job-1/phone-result') return this.#hearResult(body as PhoneResult);
    if (path === 'jobs/job-1/confirm') return this.#confirm(body as ItemConfirmation);
    if (path.startsWith('immediate-context/')) return { scope: {}, profiles: [beltProfile] };
    if (path !== 'immediate-labels') throw new Error(path);
    const { status, save_state, saved_version } = body as Record<string, string | null>;
    // A null is joined as nothing, and the trim removes the space that a missing version leaves:
    // "SUBMITTED_TO_OS saving".
    this.heard.push([status, save_state, saved_version].join(' ').trim());
    return {};
  }

  #take({ take_id }: { take_id: string }): PhonePaper {
    this.heard.push('take');
    // The request in hand has passed the check of the line already, so this take is still answered
    // and the next request is the first to fail.
    this.isLineDown = this.breaksOnceTaken;
    const isFirst = this.#job.status === 'RENDERED';
    if (isFirst) this.#takeId = take_id;
    if (isFirst) this.#job = { ...this.#job, status: 'SUBMITTING' };
    // The first take id owns the job. Asked again with it, the labels are given again; another id,
    // or a job whose result is known, gets an empty list.
    const isGiven = this.#job.status === 'SUBMITTING' && this.#takeId === take_id;
    const labels = this.#job.items.map(({ item_id, copies }) => ({ ...whiteLabel, item_id, copies }));
    return { job: this.#job, labels: isGiven ? labels : [] };
  }

  #hearResult({ status, problem }: PhoneResult): LabelPrintJob {
    this.heard.push(status);
    this.#job = { ...this.#job, status, problem };
    return this.#job;
  }

  #confirm({ item_id, confirmed_copies }: ItemConfirmation): LabelPrintJob {
    this.heard.push(`confirm ${confirmed_copies}`);
    // The count is the new total and replaces the old one; it isn't added.
    const items = this.#job.items.map((item) => (item.item_id === item_id ? { ...item, confirmed_copies } : item));
    this.#job = { ...this.#job, items };
    return this.#job;
  }
}
