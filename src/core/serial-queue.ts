/**
 * Runs tasks one after the other, even if one fails, so that the user's last change wins on the server:
 *
 *     readonly #enqueue = createSerialQueue()
 *     await this.#enqueue(() => save(count))
 *
 * `flushed`: when this promise resolves, the task starts without waiting for earlier ones. Resolve it when
 * the app may be about to close. Its result still arrives after theirs, so that the caller doesn't show an
 * earlier change last.
 */
export function createSerialQueue(): <Result>(
  task: () => Promise<Result>,
  flushed?: Promise<void>,
) => Promise<Result> {
  let previous: Promise<unknown> = Promise.resolve()
  return (task, flushed) => {
    const result = (flushed ? Promise.race([previous, flushed]) : previous).then(task)
    // Without `then`, the queue would keep the results of all tasks in memory.
    previous = Promise.allSettled([previous, result]).then(() => {})
    return previous.then(() => result)
  }
}
