// A file that goes through the app in parts and is changed on the way, without ever being held as a whole.
//   file.pass(8); while (!file.has(4)) yield; const length = file.ahead.readUInt32BE();

type Change = (piece: Buffer) => void;
export const clear: Change = (piece) => void piece.fill(0);

/** Seen from the first byte about which nothing is decided. */
export class PassingFile {
  #bytes = Buffer.alloc(0);
  #at = 0;
  #coming: Uint8Array[] = [];
  /** How many bytes have to come before anybody can go on. */
  #missing = 1;
  #left = 0;
  #change: Change | undefined;
  #isWhole = false;

  /** What has come of it. It may be changed there. */
  get ahead(): Buffer {
    return this.#bytes.subarray(this.#at);
  }

  /**
   * Lets so many bytes go, as `change` leaves them: it gets them in pieces, as they come. Before anything else is passed,
   * `has` tells that they have gone.
   */
  pass(length: number, change?: Change): void {
    this.#left = length;
    this.#change = change;
    this.#go();
  }

  #go(): void {
    const piece = this.#bytes.subarray(this.#at, this.#at + this.#left);
    this.#change?.(piece);
    this.#at += piece.length;
    this.#left -= piece.length;
  }

  /** Whether what was passed has gone, and so many bytes lie ahead, or all that are left. */
  has(length: number): boolean {
    if (this.#left > 0) this.#go();
    this.#missing = this.#left > 0 ? 1 : length - (this.#bytes.length - this.#at);
    return this.#isWhole || this.#missing <= 0;
  }

  /** Gives whether it is enough to go on. Small parts are gathered: each is copied once, however many there are. */
  add(part: Uint8Array): boolean {
    this.#coming.push(part);
    this.#missing -= part.length;
    if (this.#missing > 0) return false;
    this.#gather();
    return true;
  }

  end(): void {
    this.#gather();
    this.#isWhole = true;
  }

  #gather(): void {
    this.#bytes = Buffer.concat([this.ahead, ...this.#coming]);
    this.#at = 0;
    this.#coming = [];
  }

  /** What may go on. */
  get decided(): Buffer {
    return this.#bytes.subarray(0, this.#at);
  }
}
