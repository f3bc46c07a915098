import { afterEach, expect, it, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { GetJsonConfig } from '../../../core/api/operations.generated'
import { failOffline, testServices } from '../../../core/testing'
import { closeOverlays } from '../../../design-system'
import { CancelScansExport, DeclareScansExport, PomScansSummary } from '../operations.generated'
import { ScansSummaryBloc } from '../scans-bloc'
import { exportOrTransfer } from './pockets-actions'
import { PocketsBloc } from './pockets-bloc'

afterEach(() => vi.unstubAllGlobals())

async function openPockets() {
  const services = testServices()
  services.mockOperation(GetJsonConfig, () => ({ json_config: null }))
  const exported = new Map<string, string>()
  services.mockOperation(PomScansSummary, () => ({
    user_scans_summary: ['a', 'b', 'c'].map((scan_id, index) => ({
      scan_id,
      scan_number: index + 1,
      total_parts: 10,
      export_id: exported.get(scan_id) ?? null,
    })),
  }))
  services.mockOperation(DeclareScansExport, ({ scan_ids }) => {
    for (const id of scan_ids) exported.set(id!, 'gift')
    return { declare_scans_export: { export_id: 'gift' } }
  })
  const scans = new ScansSummaryBloc(services)
  await scans.load()
  const userParts = { checkOtherDevices: () => {} }
  const page = new PocketsBloc({ ...services, scans, userParts } as never)
  const partsChanged = vi.fn()
  services.events.on('PartsChanged', partsChanged)
  return { ...services, scans, page, exported, partsChanged }
}

it('offers the picked pockets in the order of picking, and cancels the transfer', async () => {
  const { page, scans, mockOperation, requestsOf, exported, partsChanged } = await openPockets()
  page.pickingStarted('transfer')
  for (const id of ['c', 'b', 'a', 'b']) page.scanToggled(id)
  expect(page.pickedPockets.map(({ id }) => id)).toEqual(['c', 'a'])

  expect(await page.transferRequested()).toBe('gift')
  expect(requestsOf(DeclareScansExport)).toEqual([{ scan_ids: ['c', 'a'] }])
  expect(page.state).toEqual({ exportType: null, pickedIds: [], isBusy: false })
  await vi.waitFor(() => expect(Object.keys(scans.state.exportGroups)).toEqual(['gift']))
  expect(scans.state.ownScans.length).toBe(1)

  mockOperation(CancelScansExport, () => {
    exported.clear()
    return { cancel_scans_export: { export_scan_count: 2 } }
  })
  expect(await page.transferCancelled('gift')).toBe(true)
  expect(scans.state.ownScans.length).toBe(3)
  expect(partsChanged).toHaveBeenCalledTimes(2)
  mockOperation(CancelScansExport, () => ({ cancel_scans_export: { export_scan_count: 0 } }))
  expect(await page.transferCancelled('gift')).toBe(false)
})

it('keeps the pockets and the selection if a transfer fails', async () => {
  const { page, scans, mockOperation } = await openPockets()
  page.pickingStarted('transfer')
  page.scanToggled('b')
  for (const fail of [failOffline, () => ({ declare_scans_export: null })]) {
    mockOperation(DeclareScansExport, fail)
    await expect(page.transferRequested()).rejects.toThrow(ApiError)
    expect(page.state).toEqual({ exportType: 'transfer', pickedIds: ['b'], isBusy: false })
  }
  expect(scans.state).toMatchObject({ exportGroups: {}, scanCount: 3 })
})

it('deselects pockets that no longer exist', async () => {
  const { page, scans, exported } = await openPockets()
  page.pickingStarted('file')
  page.scanToggled('a')
  page.scanToggled('b')
  exported.set('a', 'another phone')
  await scans.load()
  expect(page.state.pickedIds).toEqual(['b'])
})

it('can export the other picked pockets after another phone has deleted one', async () => {
  vi.stubGlobal('navigator', {})
  const { page, exported } = await openPockets()
  page.pickingStarted('file')
  page.scanToggled('a')
  page.scanToggled('b')
  exported.set('a', 'another phone')
  const exporting = exportOrTransfer(page)
  // The user closes the sheet, in which the export has failed.
  closeOverlays()
  await exporting
  await vi.waitFor(() => expect(page.state).toMatchObject({ exportType: 'file', pickedIds: ['b'] }))
})
