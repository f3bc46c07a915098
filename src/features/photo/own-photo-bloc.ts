import { LoadedBloc } from '../../core/loaded-bloc'
import type { PickServices } from '../../core/services'
import { fetchOwnPhoto, withReviewStatus, type PostedCraft } from './api'

/** The photo that the user has posted of an idea; null if there is none. */
export class OwnPhotoBloc extends LoadedBloc<PostedCraft | null> {
  constructor(
    readonly services: PickServices<'api' | 'config' | 'events'>,
    ideaId: string,
  ) {
    const { config, events } = services
    super(events, () => fetchOwnPhoto(services, ideaId))
    this.onClose(events.on('UserCraftsChanged', () => void this.load()))
    // The photo gets its public link when it is approved.
    this.onClose(
      events.on('CraftsUpdated', ({ posts }) => {
        const { data } = this.state
        if (data) this.updateData(withReviewStatus(config, data, posts))
      }),
    )
  }
}
