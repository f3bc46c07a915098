import { expect, it, vi } from 'vitest'
import { GetJsonConfig } from '../../core/api/operations.generated'
import { ApiError } from '../../core/api/api'
import { failOffline, testServices } from '../../core/testing'
import { PomDeleteScan, PomScansSummary } from './operations.generated'
import { ScansSummaryBloc } from './scans-bloc'

type Scan = { id: string; number: number; parts?: number; verified?: number; exportId?: string; url?: string }

function createScansBloc(...scans: Scan[]) {
  const services = testServices()
  const { mockOperation } = services
  const server = {
    scans,
    colours: JSON.stringify([{ rgb_code: [255, 0, 0, 7], stavlin_color: 5 }]),
    isOffline: false,
  }
  mockOperation(PomScansSummary, () =>
    server.isOffline
      ? failOffline()
      : {
          user_scans_summary: server.scans.map((scan) => ({
            scan_id: scan.id,
            scan_number: scan.number,
            total_parts: scan.parts ?? 10,
            verified_part_count: scan.verified ?? 0,
            export_id: scan.exportId,
            media: { main_image: { url: scan.url ?? '' } },
          })),
        },
  )
  mockOperation(GetJsonConfig, () => ({ json_config: server.colours }))
  const setUserProperties = vi.spyOn(services.analytics, 'setAnalyticsUserProperties')
  return { ...services, server, holder: new ScansSummaryBloc(services), setUserProperties }
}

const idsOf = ({ state }: ScansSummaryBloc) => state.ownScans.map(({ id }) => id)

it('lists own scans by number and counts their parts, without pending transfers', async () => {
  const { holder, setUserProperties } = createScansBloc(
    { id: 'c', number: 3, parts: 10, verified: 12, exportId: '' },
    { id: 'x', number: 9, parts: 500, exportId: 'gift' },
    { id: 'g', number: 7, parts: 20, verified: 5 },
    { id: 'y', number: 1, exportId: 'gift' },
    { id: 'e', number: 5, parts: 30 },
  )
  await holder.load()
  expect(idsOf(holder)).toEqual(['g', 'e', 'c'])
  expect(holder.state).toMatchObject({
    status: 'success',
    scanCount: 5,
    ownPartCount: 60,
    ownVerifiedPartCount: 15,
    nextScanNumber: 8,
    exportGroups: { gift: [{ id: 'x' }, { id: 'y' }] },
  })
  expect(holder.colours.state.data).toEqual([{ name: '5', color: 'rgb(255 0 0)' }])
  expect(setUserProperties).toHaveBeenCalledWith(
    expect.objectContaining({ parts_count: '60', scans_count: '5' }),
  )
})

it('suggests a valid number for the next pocket, even if a received pocket has the highest one', async () => {
  const { holder } = createScansBloc(
    { id: 'gift', number: 2 ** 31 - 1 },
    { id: 'largest', number: 999_999_999 },
    { id: 'a', number: 4 },
  )
  await holder.load()
  expect(holder.state.nextScanNumber).toBe(5)
})

it('keeps the list while the server is unreachable, and reloads it automatically afterwards', async () => {
  const { server, events, holder } = createScansBloc({ id: 'a', number: 1 })
  await holder.load()
  server.isOffline = true
  server.scans.push({ id: 'b', number: 2 })
  await holder.load()
  expect(holder.state).toMatchObject({ status: 'error', nextScanNumber: 2 })
  expect(idsOf(holder)).toEqual(['a'])

  server.isOffline = false
  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(idsOf(holder)).toEqual(['b', 'a']))
  expect(holder.state.status).toBe('success')
})

it('loads scans even if the colours are invalid or slow', async () => {
  const { holder, ...services } = createScansBloc({ id: 'a', number: 1 })
  const { mockOperation, server } = services
  const validColours = server.colours
  server.colours =
    '[{"rgb_code":[255,0],"stavlin_color":"Reds"},{"rgb_code":[1,2,3],"stavlin_color":"Blues"}]'
  await holder.load()
  expect(holder.state.status).toBe('success')
  await vi.waitFor(() => expect(holder.colours.state).toEqual({ status: 'error', data: null }))
  server.colours = validColours
  await holder.load()
  await vi.waitFor(() => expect(holder.colours.state.data).toHaveLength(1))

  // Pockets must not wait for a colour request that never finishes.
  mockOperation(GetJsonConfig, () => new Promise(() => {}))
  const next = new ScansSummaryBloc(services)
  await next.load()
  expect(idsOf(next)).toEqual(['a'])
})

it('keeps the address of a visible picture, and adds missing ones', async () => {
  const { server, holder } = createScansBloc({ id: 'a', number: 2, url: '/old' }, { id: 'b', number: 1 })
  await holder.load()
  server.scans = [
    { id: 'a', number: 2, url: '/new' },
    { id: 'b', number: 1, url: '/first' },
  ]
  await holder.load()
  expect(holder.state.ownScans.map(({ imageUrl }) => imageUrl)).toEqual(['/old', '/first'])
})

it('removes a scan only after the server has deleted it, and announces the change', async () => {
  const { server, mockOperation, events, holder } = createScansBloc(
    { id: 'a', number: 1 },
    { id: 'b', number: 2 },
    { id: 'c', number: 3 },
  )
  const partsChanged = vi.fn()
  events.on('PartsChanged', partsChanged)
  await holder.load()

  mockOperation(PomDeleteScan, () => ({ delete_pom_scan: { success: false } }))
  await expect(holder.scanDeleteRequested('b')).rejects.toThrow(ApiError)
  expect(idsOf(holder)).toEqual(['c', 'b', 'a'])
  expect(partsChanged).not.toHaveBeenCalled()

  mockOperation(PomDeleteScan, ({ scanId }) => {
    server.scans = server.scans.filter(({ id }) => id !== scanId)
    return { delete_pom_scan: { success: true } }
  })
  const lateLoad = holder.load()
  await holder.scanDeleteRequested('b')
  await lateLoad
  expect(idsOf(holder)).toEqual(['c', 'a'])
  expect(partsChanged).toHaveBeenCalledOnce()

  // Another phone of the user has already deleted the pocket.
  server.scans = server.scans.filter(({ id }) => id !== 'c')
  mockOperation(PomDeleteScan, () => Promise.reject(new ApiError('Gone', 'refused', 'NOT_FOUND')))
  await holder.scanDeleteRequested('c')
  expect(idsOf(holder)).toEqual(['a'])
  await vi.waitFor(() => expect(holder.state.nextScanNumber).toBe(2))
})

it('finds out whether a scan was deleted if every response was lost', async () => {
  const { server, mockOperation, holder } = createScansBloc({ id: 'a', number: 1 }, { id: 'b', number: 2 })
  await holder.load()
  mockOperation(PomDeleteScan, failOffline)
  await expect(holder.scanDeleteRequested('b')).rejects.toThrow(ApiError)
  expect(idsOf(holder)).toEqual(['b', 'a'])

  mockOperation(PomDeleteScan, () => {
    server.scans = server.scans.filter(({ id }) => id !== 'b')
    return failOffline()
  })
  await expect(holder.scanDeleteRequested('b')).rejects.toThrow(ApiError)
  await vi.waitFor(() => expect(idsOf(holder)).toEqual(['a']))
})

it('removes the scans of the previous user, even if loading fails', async () => {
  const { server, events, holder } = createScansBloc({ id: 'a', number: 1 })
  await holder.load()
  server.isOffline = true
  events.send('UserChanged', {})
  await vi.waitFor(() => expect(holder.state.status).toBe('error'))
  expect(holder.state).toMatchObject({ ownScans: [], scanCount: 0, nextScanNumber: 1 })
})

it('keeps showing the error during an automatic retry, but not after a tap on “Try again”', async () => {
  const { server, events, holder } = createScansBloc()
  server.isOffline = true
  await holder.load()
  const statuses: string[] = []
  holder.subscribe(() => statuses.push(holder.state.status))
  events.send('ConnectionRestored', {})
  await holder.load()
  expect(statuses).toEqual([])
  await holder.retry()
  expect(statuses).toEqual(['initial', 'error'])
})
