import { pictureFile } from '../account/pictures/picture-file';

const endings = { jpeg: 'jpg', png: 'png', webp: 'webp', heic: 'heic' } as const;
/** How the parts of a film can begin; the older ones of an iPhone don't say what they are. */
const filmParts = new Set(['ftyp', 'moov', 'mdat', 'wide', 'free', 'skip']);

const partName = (file: Buffer): string => file.toString('latin1', 4, 8);
const brand = (file: Buffer): string => (partName(file) === 'ftyp' ? file.toString('latin1', 8, 12) : '');
const isAvif = (file: Buffer): boolean => /^avi[fs]$/.test(brand(file));

/** Empty for what isn't a photo. What a file is called, and what it says of itself elsewhere, doesn't count. */
export function photoEnding(file: Buffer): string {
  if (isAvif(file)) return 'avif';
  const picture = pictureFile(file);
  return picture ? endings[picture.kind] : '';
}

/** Empty for what isn't a film of the two kinds that phones make. */
export function filmEnding(file: Buffer): string {
  if (!filmParts.has(partName(file)) || photoEnding(file)) return '';
  return brand(file).trim() === 'qt' || partName(file) !== 'ftyp' ? 'mov' : 'mp4';
}
