import { readConfig } from '../../config'
import { badInput } from '../../graphql/errors'
import type { Topic } from '../topic'
import { documents, isDocument } from './documents'
import { appRoutes } from './routes'

const maxTokenLength = 4096

export const app: Topic = {
  name: 'app',
  migrations: [
    'alter table users add column push_address text;',
    `create table push_devices (
       id text primary key,
       user_id text not null references users (id) on delete cascade,
       language text not null,
       address text not null
     );
     create index push_devices_of_user on push_devices (user_id);`,
    'alter table users drop column push_address;',
    // After signing out, the phone's account is deleted, and the user's messages must no longer reach the
    // phone.
    {
      day: '2027-01-03',
      sql: `alter table push_devices add column account_id text references accounts on delete cascade;
        create index push_devices_of_account on push_devices (account_id);`,
    },
  ],
  resolvers: {
    Query: {
      json_config: (_root, { config_name }, { settings, origin }) => {
        if (!isDocument(config_name)) return null
        return JSON.stringify(readConfig(settings, config_name) ?? documents[config_name](origin))
      },
      check_client_version: (_root, { build_number }, { settings }) => {
        const gate = readConfig(settings, 'version-gate')
        if (!gate) return null
        const { before_build = Infinity, ...block } = gate
        // Build number 0 means that the age of the build is unknown. Such a build is only blocked if all
        // builds are.
        return build_number < before_build && (build_number || before_build === Infinity) ? block : null
      },
    },
    Mutation: {
      update_registration_token: (_root, { new_token }, { userId, account, webPush }) => {
        if (new_token.length > maxTokenLength || !webPush.register(userId, account, new_token))
          throw badInput('The push registration is invalid')
        return { user: userId }
      },
    },
  },
  routes: appRoutes,
}
