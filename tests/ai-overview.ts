// What the page about services outside shows when everything has something to say.
import type { AiOverview, AiWorker, ApiCredentialSlot } from '../app/shared/console/ai-actions.ts';

const NOW = Math.floor(Date.now() / 1000);

const slot = (id: ApiCredentialSlot['id'], name: string, projectLabel = ''): ApiCredentialSlot => ({
  id,
  name,
  projectLabel,
  configured: projectLabel !== '',
  testNote: 'Nicht geprüft.',
  revision: 3,
  ...(projectLabel && { fingerprint: 'a71f03c2d9e4', updatedAt: NOW - 86_400 }),
});
const AI_SLOTS = [
  slot('help', 'Antworten der Produkthilfe', 'tivora-hilfe'),
  slot('help-voice', 'Spracheingabe der Produkthilfe'),
  slot('feedback', 'Auswertung von Feedback', 'tivora-feedback'),
];

const AI_WORKER: AiWorker = {
  id: 'feedback',
  name: 'Feedback-KI',
  state: 'ready',
  health: 'ok',
  scope: 'Fasst neue Rückmeldungen zusammen und schlägt Änderungen vor.',
  model: 'klein-2',
  enabled: true,
  configured: true,
  configurationRevision: 7,
  lastRun: { at: NOW - 60 },
  usage: {
    used: 12,
    remaining: 38,
    limit: 50,
    day: '2026-08-22',
    connectionTestsToday: 1,
    otherReservedAttemptsToday: 11,
  },
  analyses: {
    withProposal: 31,
    automaticPrepared: 9,
    ownerApprovedPrepared: 4,
    recordedJobs: 219,
    states: { queued: 4, prepared: 13, elsewhere: 202 },
  },
};

export const AI_OVERVIEW: AiOverview = {
  issues: ['Die Spracheingabe hat noch keinen eigenen Projektschlüssel.'],
  projectStatus: {
    fresh: true,
    now: NOW,
    ssh: { checkedAt: NOW - 20, fresh: true, connected: true, state: 'connected' },
    snapshot: {
      state: 'waiting',
      activity: 'Anleitung für den zweiten Browser',
      next: 'Bilder in vier Sprachen einsetzen',
      updatedAt: NOW - 500,
      usage: {
        at: NOW - 300,
        windows: [
          { label: '5 Stunden', usedPercent: 38, resetsAt: NOW + 8000 },
          { label: 'Woche', usedPercent: 12.34, resetsAt: NOW + 400_000 },
          { label: 'Monat', usedPercent: Number.NaN, resetsAt: NOW + 900_000 },
        ],
        credits: { balance: '12.5', unlimited: false },
        resets: 1,
      },
    },
  },
  purposeAccounting: {
    purposes: AI_SLOTS.map(({ id, name, configured, projectLabel }) => ({
      id,
      name,
      configured,
      projectLabel,
      model: configured ? 'klein-2' : '',
      localUsage: id === 'help-voice' ? { usedSeconds: 0, remainingSeconds: 3600 } : { used: 1088, remaining: 412 },
      observedAt: NOW,
      usageMeaning: 'Gezählt wird jede Frage, die nach außen ging, auch wenn keine Antwort kam.',
      dashboardUrl: 'https://platform.openai.com/usage',
    })),
    costsApi: { note: 'Wird nicht gelesen.', requires: 'Ein eigener Schlüssel.', documentation: 'https://a.example/' },
  },
  credentials: { note: 'Jeder Schlüssel liegt verschlüsselt auf dem Server.', slots: AI_SLOTS },
  workers: [AI_WORKER, { ...AI_WORKER, id: 'public-help', name: 'Tivora-KI' }],
  helpAssistant: {
    settings: {
      enabled: true,
      walkthroughEnabled: false,
      model: 'klein-2',
      voiceEnabled: false,
      voiceModel: '',
      voiceDailySeconds: 3600,
      voiceVisitorDailySeconds: 300,
      voiceMonthlySeconds: 36_000,
      maxDailyCalls: 500,
      perVisitorDaily: 30,
      monthlyTokenLimit: 5_000_000,
      maxOutputTokens: 800,
      configured: true,
      credentialSource: 'Eigener Schlüssel',
      credentialMigrationRequired: false,
    },
    usage: { used: 88, remaining: 412, monthlyTokensRemaining: 1_840_200, at: NOW },
    knowledge: { documents: 126, version: '0.44.2', revision: 'a71f03c2d9e4' },
    voicePublished: false,
    voiceUsage: { usedSeconds: 0, remainingSeconds: 3600, monthlyRemainingSeconds: 36_000 },
    scope: 'Beantwortet Fragen zu Tivora mit der öffentlichen Anleitung.',
    costNote: 'Das ist kein Rechnungsbetrag.',
  },
  accounting: { note: 'Jeder Versuch zählt, bevor etwas gesendet wird.' },
  registry: { active: 1 },
  agents: [
    { id: 'a', name: 'Bilder', state: 'working', fresh: true, task: 'Setzt Bilder ein', updatedAt: NOW - 20 },
    { id: 'b', state: 'working', fresh: false, execution: 'server', updatedAt: NOW - 9000 },
  ],
};
