/** The headers of a file that browsers save under this name, and never show. The name holds plain letters alone. */
export const attachment = (name: string, type = 'application/octet-stream'): Readonly<Record<string, string>> => ({
  'Content-Type': type,
  'Content-Disposition': `attachment; filename="${name}"`,
  'X-Content-Type-Options': 'nosniff',
});
