import type { Database } from 'better-sqlite3';

/** Each entry brings a database one version further, all of it or nothing; what it has already had is skipped. */
export function migrate(db: Database, migrations: readonly string[]): void {
  const version = Number(db.pragma('user_version', { simple: true }));
  if (version > migrations.length) throw new Error(`${db.name} was written by a newer version of this program.`);
  for (const [index, migration] of migrations.entries()) {
    if (index < version) continue;
    db.transaction(() => {
      db.exec(migration);
      db.pragma(`user_version = ${index + 1}`);
    })();
  }
}
