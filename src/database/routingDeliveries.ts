import type { WritableIndex } from './access.ts'

/** The log of the Pro build's routing rules. Every index has the table; only that build reads and writes it. */
export function migrateRoutingDeliveries(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS routing_deliveries (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      source_id TEXT NOT NULL,
      rule_id TEXT NOT NULL,
      rule_name TEXT NOT NULL,
      destination TEXT NOT NULL,
      status TEXT NOT NULL,
      detail TEXT NOT NULL DEFAULT '',
      matched_json TEXT NOT NULL DEFAULT '[]',
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_routing_deliveries_source ON routing_deliveries (source_id, rule_id);
    CREATE INDEX IF NOT EXISTS idx_routing_deliveries_created ON routing_deliveries (created_at);
  `)
}
