/**
 * A response whose content stays in memory and is shared by all clients. A plain `Response` would copy it
 * each time.
 */
export class BufferResponse extends Response {
  constructor(
    readonly content: Buffer,
    init: ResponseInit,
  ) {
    super(null, init)
  }
}
