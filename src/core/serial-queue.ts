/**
 * Runs tasks one after the other, even if one fails, so that the user's last change wins on the server.
 *
 *     readonly #inOrder = createSerialQueue()
 *     await this.#inOrder(() => save(count))
 *
 * Once `due` resolves, the task starts without waiting for its turn, because the app may be closed.
 */
export function createSerialQueue(): <Result>(
  task: () => Promise<Result>,
  flushed?: Promise<void>,
) => Promise<Result> {
  let previous: Promise<unknown> = Promise.resolve()
  return (task, flushed) => {
    const result = (flushed ? Promise.race([previous, flushed]) : previous).then(task)
    previous = Promise.allSettled([previous, result])
    return result
  }
}
