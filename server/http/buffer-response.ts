/** A response whose content is in memory and shared by all clients. `Response` would copy it each time. */
export class BufferResponse extends Response {
  constructor(
    readonly content: Buffer,
    init: ResponseInit,
  ) {
    super(null, init)
  }
}
