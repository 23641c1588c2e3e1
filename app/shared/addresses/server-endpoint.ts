/** The address of a server's file in the folder of its chat address. Nothing where somebody could read along. */
export function serverEndpoint(serverUrl: string, file: string): string | undefined {
  const url = URL.parse(serverUrl);
  const plain = url && !url.username && !url.password && !url.search && !url.hash;
  return plain && url.protocol === 'https:' ? new URL(file, url).href : undefined;
}
