/** For what is saved under this name, and never shown. It holds plain letters alone. */
export const attachment = (name: string, type = 'application/octet-stream'): Readonly<Record<string, string>> => ({
  'Content-Type': type,
  'Content-Disposition': `attachment; filename="${name}"`,
  'X-Content-Type-Options': 'nosniff',
});
