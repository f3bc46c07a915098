import { useState } from 'react'
import { Chip, GroupTabs, SearchField, Select, Tabs } from '../../../../design-system'
import { useText } from '../../../../l10n'
import type { Section } from '../section'
import styles from '../showcase.module.css'

export const fields: Section = {
  title: 'Search, tabs, chips',
  background: 'grey',
  view: function Fields() {
    const t = useText()
    const [text, setText] = useState('')
    const [part, setPart] = useState('2×4')
    const [mode, setMode] = useState<'quick' | 'sets' | 'pockets'>('quick')
    const [group, setGroup] = useState('guesses')
    const [list, setList] = useState<'here' | 'missing'>('here')
    const [variant, setVariant] = useState('medium')
    const [colour, setColour] = useState('')
    return (
      <div className={styles.stack}>
        <SearchField value={text} onChange={setText} placeholder={t('Search design by name or set number')} />
        <SearchField
          value={part}
          onChange={setPart}
          placeholder={t('Search design by name or set number')}
          forParts
          isSearching
        />
        <Tabs
          variant="pill"
          label={t('Workshop')}
          chosen={mode}
          onChoose={setMode}
          tabs={[
            { name: 'quick', title: t('Quick Play') },
            { name: 'sets', title: t('Sets') },
            { name: 'pockets', title: t('Pockets') },
          ]}
        />
        <div className={styles.card}>
          <GroupTabs
            groups={[
              { name: 'guesses', title: t('Best guesses'), icon: 'filter-guesses-m' },
              { name: 'bricks', title: t('Bricks'), icon: 'filter-brick-m' },
              { name: 'duck', title: t('Animals'), icon: { imageUrl: '/pictures/ideas/duck.webp' } },
            ]}
            chosen={group}
            onChoose={setGroup}
            collapseMode={group === 'duck' ? 'folded' : undefined}
          />
          <Tabs
            label={t('Parts')}
            chosen={list}
            onChoose={setList}
            tabs={[
              { name: 'here', title: t('In play') },
              { name: 'missing', title: t('Missing') },
            ]}
          />
        </div>
        <div className={styles.row}>
          <Select
            label="scan_config_variation"
            options={['small', 'medium', 'large']}
            value={variant}
            onChange={setVariant}
          />
          <Select label="ftue_game_variation" options={['none']} value="none" onChange={() => {}} disabled />
        </div>
        <div className={styles.row}>
          {(
            [
              ['#2fa3b4', t('Turquoises'), 15],
              ['#fff', t('Whites'), 12],
              ['#f0a000', t('Yellows'), 11],
              ['#c91a09', t('Reds'), 9],
            ] as const
          ).map(([hexColour, name, count]) => (
            <Chip
              key={hexColour}
              colour={hexColour}
              count={count}
              isChosen={colour === hexColour}
              onClick={() => setColour(colour === hexColour ? '' : hexColour)}
            >
              {name}
            </Chip>
          ))}
        </div>
      </div>
    )
  },
}
