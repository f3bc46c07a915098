// What the processes beside the server's have in common, see `WorkerProcess`. Plain JavaScript, as not all of them know more.

// A terminal tells all processes to end. The server may still wait for an answer, and ends this one itself.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
export const killSelf = () => process.kill(process.pid, 'SIGKILL')
process.on('disconnect', killSelf)
// The server was killed before anybody listened here.
if (!process.connected) killSelf()

/** Does the work for each question of the server. `most`: with how many bytes left over it is better started anew. */
export function handleRequests(handle, maxIdleMemoryBytes = Infinity) {
  process.on('message', async ({ id, request }) => {
    const response = await handle(request).then(
      (result) => ({ result }),
      (error) => ({ error: String(error) }),
    )
    gc() // photos lie outside of JavaScript's own memory, which is why it would leave dozens of them about
    process.send({ id, ...response, isLast: process.memoryUsage.rss() > maxIdleMemoryBytes })
  })
}
