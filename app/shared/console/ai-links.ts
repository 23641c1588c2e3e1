// The pages of the AI provider that the console leads to. The app opens these in the user's own browser, and nothing else
// there.
const HOST = 'https://platform.openai.com';

export const AI_LINKS = {
  usage: `${HOST}/usage`,
  limits: `${HOST}/settings/organization/limits`,
  costs: `${HOST}/docs/api-reference/usage/costs`,
} as const;
