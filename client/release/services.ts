import type { AndroidRelease, ClientReleases, FeedbackMessage } from '../../contract/release';
import type { ApiOptions } from '../core/requests/options';

/** Which build runs on this device, and which one is the newest. A text is empty when unknown. */
export interface ClientVersionContext {
  platform: 'ANDROID' | 'WINDOWS' | 'WEB';
  platformLabel: string;
  title: '';
  icon: string;
  /** Never empty. */
  currentVersion: string;
  currentReleasedAt: string;
  latestVersion: string;
  latestReleasedAt: string;
  /** In bytes. */
  packageSize?: number | undefined;
  releaseNotes?: string[] | undefined;
  releaseHistory?: AndroidRelease['release_history'] | undefined;
  /** Empty in a browser. */
  downloadUrl: string;
}

export type RenderedVersion = ClientVersionContext & { available: boolean };

export type UpdateState = 'preparing' | 'downloading' | 'verifying' | 'ready' | 'permission' | 'failed';

/** Of the phone app, with the event `varno-update-state`. */
export interface UpdateProgressReport {
  /** `current`: there is nothing to download. */
  state?: UpdateState | 'idle' | 'current';
  percent?: number;
  message?: string;
}

/** The app's answer to `requestLatestRelease`, and its own news of a release. */
export interface ReleaseMetadata {
  request_id?: string;
  error?: string;
  release?: unknown;
}

export interface AndroidReleaseProbe {
  /** Of the newest package for phones; `manual` asks anew, whatever is known. */
  read(options?: { manual?: boolean }): Promise<AndroidRelease>;
}

/** Only where the phone app can download its newest package. */
export interface ClientUpdateInterface {
  /** The newest release that the app has told of, else the given one. */
  readonly selectRelease: (release: AndroidRelease | undefined) => AndroidRelease | undefined;
  /** The version card was drawn anew. */
  readonly rendered: (context: RenderedVersion) => void;
}

/** What the feedback card needs of its page; absent members are the main page's own. */
export interface FeedbackOptions {
  /** Fails with an error that has a `status` and a `message`. */
  request?: (path: string, options: Pick<ApiOptions, 'method' | 'headers'> & { body?: string }) => Promise<unknown>;
  /** A draft is dropped when this changes; empty while nobody is signed in. */
  getScope?: () => string;
  getClient?: () => FeedbackMessage['client'];
}

export interface MountedFeedback {
  readonly card: HTMLElement;
  clear(): void;
  /** False when the account has changed, and the draft with it. */
  checkScope(): boolean;
}

declare global {
  interface Window {
    VarnoAccountFeedback?: { mount(container: Element, options?: FeedbackOptions): MountedFeedback };
    VarnoAndroidReleaseProbe?: AndroidReleaseProbe;
    VarnoClientUpdateUI?: ClientUpdateInterface;
  }
  interface WindowEventMap {
    'varno-update-state': CustomEvent<UpdateProgressReport | undefined>;
    'varno-release-metadata': CustomEvent<ReleaseMetadata | undefined>;
  }
}

declare module '../core/services' {
  interface Services {
    /** Looks for a newer version and shows it; answers nothing while another check runs and after a failed one. */
    loadClientVersionInfo(options?: { manual?: boolean }): Promise<RenderedVersion | undefined>;
    renderClientVersionInfo(releases: ClientReleases): RenderedVersion;
    renderClientUpdateProgress(report?: UpdateProgressReport): void;
  }
}
