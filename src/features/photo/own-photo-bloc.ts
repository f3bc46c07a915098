import { LoadedBloc } from '../../core/loaded'
import type { Use } from '../../core/services'
import { fetchOwnPhoto, nowOf, type PostedCraft } from './api'

/** The photo that the user has posted of an idea; null when there is none. */
export class OwnPhotoBloc extends LoadedBloc<PostedCraft | null> {
  constructor(
    readonly services: Use<'api' | 'config' | 'events'>,
    ideaId: string,
  ) {
    const { config, events } = services
    super(events, () => fetchOwnPhoto(services, ideaId))
    this.onClose(events.on('UserCraftsChanged', () => void this.load()))
    // Once it is through its review it has a link.
    this.onClose(
      events.on('CraftsTold', ({ posts }) => {
        const { data } = this.state
        if (data) this.change(nowOf(config, data, posts))
      }),
    )
  }
}
