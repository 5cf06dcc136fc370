import { statSync } from 'node:fs';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { type ClientReleases, releasePaths } from '../../contract/release';
import packageRecord from '../../package.json' with { type: 'json' };
import { instant } from '../database/resources';
import type { Shop } from '../shop';

export function releaseRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(releasePaths.clientReleases, (): ClientReleases => {
    const built = statSync(join(shop.clientDir, releasePaths.manifest), { throwIfNoEntry: false });
    return built ? { web: { version: packageRecord.version, released_at: instant(built.mtimeMs) } } : {};
  });
}
