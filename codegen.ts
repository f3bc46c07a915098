// `npm run generate` creates the types for both sides of the GraphQL API, and the operations that the app
// sends.
import { readdirSync } from 'node:fs'
import { dirname } from 'node:path'
import type { CodegenConfig } from '@graphql-codegen/cli'

const scalars = { ID: 'string', UUID: 'string', JSONString: 'string', DateTime: 'string' }
const fragments = 'src/core/api/fragments.graphql'
const documents = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((file) =>
  file.endsWith('.graphql'),
)
const folders = new Set(documents.map((file) => `src/${dirname(file).replaceAll('\\', '/')}`))

const operationDocuments = './tools/operation-documents.js'

const config: CodegenConfig = {
  schema: 'server/schema.graphql',
  silent: true,
  generates: {
    'server/schema.generated.ts': {
      plugins: ['typescript', 'typescript-resolvers'],
      config: {
        scalars,
        enumsAsTypes: true,
        useTypeImports: true,
        contextType: './context#Context',
        // Resolvers may return only some fields of an object. Field resolvers add the others.
        defaultMapper: 'Partial<{T}>',
        mappers: {
          POMMedia: './media/pictures#PicturePath',
          POMPart: './topics/parts/part#PartAmount',
          ColoredPart: './topics/parts/part#ColouredPart',
          POMBuildable: './topics/ideas/buildable#Buildable',
          POMSet: './topics/ideas/buildable#Buildable',
          POMMoc: './topics/ideas/buildable#Buildable',
          POMItem: './topics/ideas/buildable#Buildable',
          UserBuildableParts: './topics/ideas/match#IdeaMatch',
          Instruction: './bricks/ideas#Idea',
          Theme: './bricks/world#Theme as BrickTheme',
          ThemeMedia: './bricks/world#Theme as BrickTheme',
          ThemeSets: './bricks/world#Theme as BrickTheme',
          PartGroup: './topics/parts/groups#GroupPicture',
          // Resolvers represent a user by their id.
          UserBase: 'string',
          User: 'string',
          POMUserCraft: './topics/posts/post#Post',
          POMPuzzle: './topics/puzzles/puzzle#PuzzleWithSolution',
          POMActivityBase: './topics/people/activity#Activity',
          POMFollowNotification: './topics/people/activity#Activity',
          POMLikeNotification: './topics/people/activity#Activity',
        },
      },
    },
    'src/core/api/types.generated.ts': {
      documents: 'src/**/*.graphql',
      documentTransforms: [operationDocuments],
      plugins: ['typescript-operations'],
      config: {
        scalars,
        enumsAsTypes: true,
        useTypeImports: true,
        skipTypename: false,
        namingConvention: 'keep',
      },
    },
  },
}

for (const folder of folders)
  config.generates[`${folder}/operations.generated.ts`] = {
    documents: [`${folder}/*.graphql`, fragments],
    documentTransforms: [operationDocuments],
    plugins: [operationDocuments],
  }

// All operations of the app, because the server responds only to those that it knows.
config.generates['server/graphql/documents.generated.ts'] = {
  documents: 'src/**/*.graphql',
  documentTransforms: [operationDocuments],
  plugins: [operationDocuments],
}

export default config
