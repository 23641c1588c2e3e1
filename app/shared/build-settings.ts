// The addresses this build belongs to. Nothing else in the code spells out a host of ours.

/** Serves the web app, the account page, public share pages and the user guide. */
export const PRODUCT_HOST = 'tivora.example';
/** Serves the chat endpoint, the release feed and the published extension versions. */
export const MAKER_HOST = 'www.ostrilo.example';
export const MAKER_BARE_HOST = 'ostrilo.example';
export const MAKER_PLATFORM_HOST = 'ostrilo-platform.example';

/** The chat endpoint that a fresh installation talks to. */
export const OFFICIAL_CHAT = `https://${MAKER_HOST}/api.php`;
/** The chat relay that the app runs on the user's own machine. */
export const LOCAL_RELAY = 'ws://127.0.0.1:43128/';

/** Where the app listens for the browser extension, on the user's own machine. */
export const BRIDGE_PORT = 43127;
/** The program of ours that browsers start to learn the pairing token. */
export const NATIVE_HOST = 'com.ostrilo.tivora';
/** Our extension as Firefox knows it. The other browsers' stores give ids of their own. */
export const FIREFOX_ID = 'tivora@ostrilo.example';

/** Every host that a link of ours may name. */
export const LINK_HOSTS: readonly string[] = [PRODUCT_HOST, `www.${PRODUCT_HOST}`, MAKER_HOST, MAKER_BARE_HOST];
