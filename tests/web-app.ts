// A small page that plays the web app under its own address, and what a test does in it.
import type { Page } from 'playwright-core';
import type { Reply, Request } from '../product-server/endpoint.ts';

const MARKUP = `<!doctype html><meta charset="utf-8"><title>Web-App</title><h1>Web-App</h1><script>
const hex = (bytes) => [...new Uint8Array(bytes)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
const nonce = hex(crypto.getRandomValues(new Uint8Array(16)));
const heard = [];
const say = (action, fields) => postMessage({ source: 'tivora-web-v2', nonce, action, ...fields }, location.origin);
addEventListener('message', ({ data }) => {
  if (data?.source !== 'tivora-extension') return;
  heard.push(data);
  if (data.action === 'bridge-ready') say('hello');
});
say('hello');

let csrf = '';
async function ask(action, fields) {
  const headers = { 'X-Tivora-Browser': '1', 'X-Tivora-CSRF': csrf };
  const reply = await fetch('/auth.php', { method: 'POST', headers, body: JSON.stringify({ action, ...fields }) });
  const said = await reply.json();
  csrf = said.csrf ?? csrf;
  return said;
}
async function signIn() {
  const verifier = hex(crypto.getRandomValues(new Uint8Array(32)));
  const challenge = hex(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier)));
  const requestId = 'mine-' + Math.random();
  say('account-login', { requestId, challenge });
  for (;;) {
    const answer = heard.find((each) => each.requestId === requestId);
    if (answer) return answer.ok ? ask('web-handoff', { ticket: answer.ticket, verifier }) : answer;
    await new Promise((done) => setTimeout(done, 20));
  }
}
</script>`;

/** Answers at the web app's address, and leaves all others to the server's own pages. */
export const webApp = ({ url }: Request): Reply | undefined =>
  url.pathname === '/app/' ? { body: MARKUP, headers: { 'Content-Type': 'text/html' } } : undefined;

export interface Heard {
  readonly action: string;
  readonly tabs?: readonly { readonly id: number; readonly url: string }[];
  readonly browsers?: readonly {
    readonly clientId: string;
    readonly platform: string;
    readonly tabs: readonly { readonly id: number; readonly url: string }[];
  }[];
}

/** Runs a script in the page, where its names are known. */
export const inWebApp = <Result>(page: Page, script: string): Promise<Result> => page.evaluate(script);
/** The last word of this kind. */
export const lastHeard = (page: Page, action: string): Promise<Heard | undefined> =>
  inWebApp(page, `heard.findLast((each) => each.action === '${action}')`);
