import { expect, it } from 'vitest'
import { ApiError } from './api/api'
import { AppEventBus } from './events'
import { LoadingHolder } from './loading-holder'

/** Each request stays pending until the test responds to it. */
class Thing extends LoadingHolder<{ status: string; thing: string }> {
  readonly requests: { resolve: (thing: string) => void; reject: (error: Error) => void }[] = []
  readonly latestLoad = this.createLatestGuard()
  readonly load = this.createLoader<string>({
    latestGuard: this.latestLoad,
    request: () => new Promise((resolve, reject) => this.requests.push({ resolve, reject })),
    onSuccess: (thing) => this.emit({ status: 'success', thing }),
    onStatus: (status) => this.emit({ status }),
  })

  constructor(readonly events = new AppEventBus()) {
    super(events, { status: 'initial', thing: '' })
  }

  async respond(request: number, response: string | ApiError): Promise<void> {
    const { resolve, reject } = this.requests[request]!
    if (typeof response === 'string') resolve(response)
    else reject(response)
    await new Promise((done) => setTimeout(done))
  }
}

const offline = new ApiError('Offline', 'offline')
const gone = new ApiError('Gone', 'refused', 'NOT_FOUND')

it('keeps showing its data when a background load fails, unless the data no longer exists', async () => {
  const holder = new Thing()
  void holder.load()
  await holder.respond(0, 'duck')
  void holder.load({ isUserInitiated: false })
  await holder.respond(1, offline)
  expect(holder.state).toEqual({ status: 'success', thing: 'duck' })
  holder.events.send('ConnectionRestored', {})
  await holder.respond(2, 'goose')
  expect(holder.state).toEqual({ status: 'success', thing: 'goose' })
  void holder.load({ isUserInitiated: false })
  await holder.respond(3, gone)
  expect(holder.state.status).toBe('gone')
})

it('never keeps loading when a background load replaces one that the user waits for', async () => {
  const holder = new Thing()
  void holder.load()
  void holder.load({ isUserInitiated: false })
  await holder.respond(1, offline)
  await holder.respond(0, 'stale')
  expect(holder.state).toEqual({ status: 'error', thing: '' })

  holder.events.send('ConnectionRestored', {})
  await holder.respond(2, offline)
  holder.events.send('ConnectionRestored', {})
  await holder.respond(3, 'duck')
  expect(holder.state).toEqual({ status: 'success', thing: 'duck' })
})

it('does not retry a failed load that was invalidated', async () => {
  const holder = new Thing()
  void holder.load()
  await holder.respond(0, offline)
  holder.latestLoad.invalidate()
  holder.events.send('ConnectionRestored', {})
  expect(holder.requests).toHaveLength(1)
})
