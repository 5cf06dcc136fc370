import type { ScaleTrackingSettings } from '../../../contract/scale-labels';

/** What the rooms of the scale's labels call of those that stand beside or above them. */
declare module '../../core/services' {
  interface Services {
    /** Reads settings and labels anew, for whoever is signed in now. Failures are shown, not thrown. */
    activateScalePage(): Promise<void>;
    /** Reads the list and its figures anew, as the filters stand. Fails with what the user should know. */
    loadScaleRecords(): Promise<void>;

    /** Films labels, in a shop that is set up, for whoever may. Failures are shown, not thrown. */
    startBatchScan(): Promise<void>;
    /** Ends the filming and lets go of the camera; nothing happens where nobody films. */
    stopBatchScan(): void;

    /** What a sample showed counts no more, and its dialog closes. */
    closeScaleSetup(): void;
    /** Writes the shop's settings into their form, which the page shows to managers. */
    fillScaleSettings(settings: ScaleTrackingSettings): void;
    openScaleSettings(): void;
  }
}
