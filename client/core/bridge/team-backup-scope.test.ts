/*
 * Checks how the scope for the team's copy follows from the panel's scope, the leases and being
 * offline. Each case changes a few facts of one offline example, so what differs from it is what
 * the case is about.
 */
import { describe, expect, test } from 'vitest';
import { type TeamScopeFacts, teamBackupScope } from './team-backup-scope';

/**
 * The fourth place holds the fingerprint and the sixth the grant; the tests vary these two.
 */
const panelScope = (fingerprint: string, grant: string): string =>
  JSON.stringify(['7', 'lan', '4', fingerprint, '', grant, '']);
const lease = { database_fingerprint: 'f1', grant_version: 3, permission_version: 'p9' };
const offline: TeamScopeFacts = {
  panelScope: panelScope('', ''),
  offline: true,
  sessionResourceId: '',
  catalogLease: lease,
  chosenLease: null,
};
/**
 * The panel's empty places are filled from the lease: f1, and grant 3 as the text '3'. The last
 * place stays empty here and holds p9 in the full name.
 */
const named = JSON.stringify(['7', 'lan', '4', 'f1', '', '3', '']);
const fullyNamed = JSON.stringify(['7', 'lan', '4', 'f1', '', '3', 'p9']);

describe("the copy of the team's lists that this device may read", () => {
  test('online is the one of the panel', () => {
    const facts = { ...offline, offline: false, catalogLease: null };
    expect(teamBackupScope(facts)).toEqual({ scope: facts.panelScope, offline: false });
  });

  test('offline is named by the lease, and none without one', () => {
    expect(teamBackupScope(offline)).toEqual({ scope: named, offline: true });
    expect(teamBackupScope({ ...offline, catalogLease: null })).toEqual({ scope: null, offline: true });
  });

  test('offline is none when the lease belongs to another database', () => {
    // The panel already names f2, which the lease's f1 contradicts.
    expect(teamBackupScope({ ...offline, panelScope: panelScope('f2', '') })).toEqual({ scope: null, offline: true });
  });

  test('keeps its earlier name beside the one under the chosen database', () => {
    expect(teamBackupScope({ ...offline, chosenLease: lease })).toEqual({
      scope: fullyNamed,
      offline: true,
      previousScope: named,
    });
    // Online with grant 2 against the lease's 3, the panel's scope stays and no earlier name is
    // given.
    const otherGrant = { ...offline, panelScope: panelScope('f1', '2'), chosenLease: lease, offline: false };
    expect(teamBackupScope(otherGrant)).toEqual({ scope: otherGrant.panelScope, offline: false });
  });
});
