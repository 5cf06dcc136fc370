import { createHash } from 'node:crypto';
import { createReadStream, type Dirent, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Hash, Instant } from '../../contract/values';
import { type Fields, fieldsOf } from '../requests/input';

type PackagePlatform = 'android' | 'windows';

export interface PublishedPackage {
  /** Of the file in the folder of releases. */
  name: string;
  version: string;
  /** Phones compare by it; 0 on the desktop. */
  versionCode: number;
  releasedAt: Instant;
  notes: string[];
  size: number;
  sha256: Hash;
  /** Newest first; their packages may have gone. */
  earlier: { version: string; notes: string[] }[];
}

type About = Pick<PublishedPackage, 'name' | 'version' | 'versionCode' | 'releasedAt' | 'notes'>;

const endings: Record<PackagePlatform, string> = { android: '.apk', windows: '.exe' };
const aboutEnding = '.json';

/**
 * The client's packages, as whoever runs the server has put them into a folder: `baiyan-1.33.0.apk` and, beside it,
 * `baiyan-1.33.0.apk.json`, which says what it is. Size and digest are those of the file itself.
 */
export class ReleasePackages {
  private readonly digests = new Map<string, { stamp: string; sha256: Promise<Hash> }>();
  /** Complained of already, so that the log names each only once. */
  private readonly unreadable = new Set<string>();

  constructor(readonly folder: string) {}

  async newest(platform: PackagePlatform): Promise<PublishedPackage | undefined> {
    const known = this.described(platform);
    for (const [place, about] of known.entries()) {
      const file = statSync(join(this.folder, about.name), { throwIfNoEntry: false });
      if (!file?.isFile() || file.size === 0) continue;
      const earlier = known.slice(place + 1).map(({ version, notes }) => ({ version, notes }));
      const sha256 = await this.digestOf(about.name, `${file.size} ${file.mtimeMs}`);
      return { ...about, size: file.size, sha256, earlier };
    }
    return undefined;
  }

  /** Newest first. */
  private described(platform: PackagePlatform): About[] {
    const ending = endings[platform] + aboutEnding;
    return this.files()
      .filter(({ name }) => name.endsWith(ending))
      .flatMap(({ name }) => this.readAbout(name, platform) ?? [])
      .sort((one, other) => compareVersions(other.version, one.version));
  }

  /** Most shops have no such folder. */
  private files(): Dirent[] {
    const isThere = statSync(this.folder, { throwIfNoEntry: false })?.isDirectory();
    return isThere ? readdirSync(this.folder, { withFileTypes: true }).filter((entry) => entry.isFile()) : [];
  }

  private readAbout(aboutName: string, platform: PackagePlatform): About | undefined {
    try {
      const about = fieldsOf(JSON.parse(readFileSync(join(this.folder, aboutName), 'utf8')));
      return { name: aboutName.slice(0, -aboutEnding.length), ...readFields(about, platform) };
    } catch (error) {
      const reason = error instanceof Error ? error.message : error;
      if (!this.unreadable.has(aboutName)) console.error(`releases/${aboutName} is not offered: ${reason}`);
      this.unreadable.add(aboutName);
      return undefined;
    }
  }

  /** A package has some hundred megabytes: it's read once, as long as it stays the same. */
  private digestOf(name: string, stamp: string): Promise<Hash> {
    const known = this.digests.get(name);
    if (known?.stamp === stamp) return known.sha256;
    const sha256 = digestOfFile(join(this.folder, name));
    this.digests.set(name, { stamp, sha256 });
    sha256.catch(() => this.digests.delete(name));
    return sha256;
  }
}

function readFields(about: Fields, platform: PackagePlatform): Omit<About, 'name'> {
  const releasedAt = new Date(about.text('released_at'));
  return {
    version: about.text('version', { pattern: /^\d+\.\d+\.\d+$/ }),
    versionCode: platform === 'android' ? about.whole('version_code', { min: 1 }) : 0,
    releasedAt: releasedAt.toISOString(),
    notes: about.has('notes') ? about.texts('notes', 100) : [],
  };
}

async function digestOfFile(path: string): Promise<Hash> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

function compareVersions(one: string, other: string): number {
  const [ours, theirs] = [one, other].map((version) => version.split('.').map(Number));
  const place = ours?.findIndex((part, index) => part !== theirs?.[index]) ?? -1;
  return place < 0 ? 0 : (ours?.[place] ?? 0) - (theirs?.[place] ?? 0);
}
