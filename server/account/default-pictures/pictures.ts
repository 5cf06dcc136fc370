import { defaultAvatarGroups, defaultAvatarId } from '../../../contract/default-avatars';
import { animals } from './animals';
import { fruit } from './fruit';
import { goods } from './goods';
import { vegetables } from './vegetables';

/** People have chosen by number: a new drawing goes to the end of its group, and none changes its place. */
const drawings: Readonly<Record<string, readonly string[]>> = {
  fruit: [...fruit, ...vegetables],
  animal: animals,
  shop: goods,
};

const pictures = new Map(
  defaultAvatarGroups.flatMap((group) =>
    group.ids.map((id, place) => [defaultAvatarId(group, id), drawings[group.prefix]?.[place]]),
  ),
);

/** As SVG; undefined when there is none of this name. */
export const defaultPicture = (id: string): string | undefined => pictures.get(id);
