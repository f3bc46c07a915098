/** What it gives is in memory anyway, and the same for all who ask: `Response` would copy it for each. */
export class SharedAnswer extends Response {
  constructor(
    readonly content: Buffer,
    init: ResponseInit,
  ) {
    super(null, init)
  }
}
