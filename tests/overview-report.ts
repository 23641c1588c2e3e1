// An overview of the Control Room as the server answers it.
import type { Overview } from '../app/shared/console/watch-actions.ts';

const now = () => Math.floor(Date.now() / 1000);
const SERVICES = [
  ['tivora-home', 'Tivora-Webseite', 184],
  ['tivora-chat', 'Chat-Server', 142],
  ['tivora-accounts', 'Konto-Service', 167],
  ['tivora-layer', 'Second Layer', 211],
  ['wordpress', 'Ostrilo Quellmark', 96],
] as const;

/** All is well, but for the services that fail. */
export function overviewReport(failing: readonly string[] = []): Overview {
  const at = now();
  const probe = (key: string, label: string, ms: number) =>
    failing.includes(key)
      ? { label, ms, checkedAt: at, reachable: false, httpStatus: 500 }
      : { label, ms, checkedAt: at, reachable: true, httpStatus: 200 };
  return {
    monitor: { checkedAt: at, pollMs: 60_000, requestTimeoutMs: 15_000, slowMs: 3000, staleAfterSeconds: 180 },
    services: Object.fromEntries(SERVICES.map(([key, label, ms]) => [key, probe(key, label, ms)])),
    incidentDetails: failing.map((key) => ({ id: `service-${key}`, service: key, scope: 'tivora' })),
    recovery: 'Automatische Entstörung ausgeschaltet',
    counts: {
      users: 12_480,
      layers: 4116,
      posts: 38_204,
      reviews: 6927,
      comments: 91_350,
      ratings: 54_018,
      photos: 8764,
      videos: 1203,
    },
    apps: {
      total: 318,
      versions: [
        { platform: 'PC-App · Windows', label: '0.44.2', count: 204 },
        { label: '0.41.0', count: 6 },
      ],
      plugins: [
        { platform: 'chromium', version: '0.38.16', count: 118 },
        { platform: 'firefox', version: '1.2.3', count: 2 },
      ],
    },
    databaseMs: 38,
    databaseBytes: 2.6e9,
    requestMemoryBytes: 2e8,
    hostFreeBytes: 3e10,
    phpVersion: 'Node.js 24.21.0',
    media: [
      { kind: 'Fotos', bytes: 1.9e10 },
      { kind: 'Videos', bytes: 1.2e10 },
      { kind: 'Profilbilder', bytes: 2e9 },
    ],
    history: Array.from({ length: 288 }, (_, index) => ({
      at: at - (288 - index) * 300,
      ms: { 'tivora-layer': 150 + ((index * 37) % 90) + (index % 71 === 0 ? 250 : 0) },
      failed: index > 80 && index < 84 ? 2 : 0,
    })),
    inventory: {
      items: [
        { label: 'PC-App · Windows', bytes: 1e8, version: '0.44.2' },
        { label: 'Erweiterung · Firefox', version: '0.38.5' },
      ],
    },
    phpErrors: { 'layers.php · TypeError': 'Unerwarteter Fehler · 2 in 24 Stunden · zuletzt 22.08.2026, 09:31:05' },
    moderationSummary: {
      reportedContent: { available: true, count: 3, entries: 5 },
      feedback: { available: true, pending: 7, open: 4, working: 3 },
    },
  };
}
