// Why people report something, in the order in which they can choose.
import type { Text } from '../texts/sources.ts';

export const REPORT_REASONS = {
  spam: 'Spam oder Werbung',
  harassment: 'Belästigung oder Mobbing',
  hate: 'Hass oder Diskriminierung',
  violence: 'Gewalt oder Bedrohung',
  sexual: 'Sexuelle oder unangemessene Inhalte',
  privacy: 'Persönliche Daten oder Privatsphäre',
  copyright: 'Urheberrecht',
  misinformation: 'Irreführende Informationen',
  other: 'Anderer Grund',
} as const satisfies Readonly<Record<string, Text>>;

export type ReportCategory = keyof typeof REPORT_REASONS;
export const REPORT_CATEGORIES = Object.keys(REPORT_REASONS) as ReportCategory[];
