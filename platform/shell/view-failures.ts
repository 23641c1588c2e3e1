// The browser names what went wrong with a page; people who look for help find the numbers.
const NUMBERS: Readonly<Record<string, number>> = {
  ABORTED: -3,
  FAILED: -2,
  TIMED_OUT: -7,
  CONNECTION_CLOSED: -100,
  CONNECTION_RESET: -101,
  CONNECTION_REFUSED: -102,
  CONNECTION_FAILED: -104,
  NAME_NOT_RESOLVED: -105,
  INTERNET_DISCONNECTED: -106,
  SSL_PROTOCOL_ERROR: -107,
  ADDRESS_UNREACHABLE: -109,
  CONNECTION_TIMED_OUT: -118,
  CERT_COMMON_NAME_INVALID: -200,
  CERT_DATE_INVALID: -201,
  CERT_AUTHORITY_INVALID: -202,
  TOO_MANY_REDIRECTS: -310,
  UNSAFE_PORT: -312,
  EMPTY_RESPONSE: -324,
};

export function failureCode(text: string): number | string {
  const name = text.replace(/^net::(?:ERR_)?/, '');
  return NUMBERS[name] ?? name;
}
