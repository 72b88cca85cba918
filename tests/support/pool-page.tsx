/*
 * Mounts footage pools on a stage laid over the page and offers a handle on `window` to show,
 * inspect and change them. The files, sections and options of a pool lie in a store of its own,
 * kept under its name. What the pool reports goes back into that store, and the change renders it
 * again. `show` has to come first for a name, since `host` and `change` give undefined for one
 * that has no store.
 */
import { useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../common/films/footage.ts';
import type { Section } from '../../common/films/sections.ts';
import { FootagePool } from '../../ui/veloran/footage/pool/footage-pool.tsx';
import type { FootagePoolProps } from '../../ui/veloran/footage/pool/props.ts';
import { readFrameNumber } from './frame-number.ts';

/** Runs in a page: footage pools over the lists of a host that keeps what it is told. */

interface Hosted {
  files: FootageFile[];
  sections: Section[];
  options: Partial<FootagePoolProps>;
}

const hosts = new Map<string, StoreApi<Hosted>>();

/**
 * Its store must be in `hosts` before it renders. The options are spread last, so a list or
 * handler given there takes the place of the store's own.
 */
const Host = ({ name }: { name: string }) => {
  const host = hosts.get(name) as StoreApi<Hosted>;
  const { files, sections, options } = useSyncExternalStore(host.subscribe, host.getState);
  return (
    <section id={name}>
      <FootagePool
        files={files}
        onFilesChange={(files) => host.setState({ files })}
        sections={sections}
        onSectionsChange={(sections) => host.setState({ sections })}
        {...options}
      />
    </section>
  );
};

// The page below would take the keys.
document.querySelector('#root')?.setAttribute('hidden', '');
const stage = document.body.appendChild(document.createElement('div'));
stage.id = 'pools';
stage.className = 'vel-stage';
stage.style.cssText =
  'position: fixed; inset: 0; z-index: 99; overflow: auto; padding: 0 16px; background: var(--ground)';
const root = createRoot(stage.appendChild(document.createElement('div')));

const pools = {
  /** One pool for each entry. */
  show: (entries: Record<string, Partial<Hosted>>) => {
    for (const [name, { files = [], sections = [], options = {} }] of Object.entries(entries))
      hosts.set(
        name,
        createStore<Hosted>(() => ({ files, sections, options })),
      );
    const names = Object.keys(entries);
    // The key holds the count of stores, so adding a new name mounts the pools anew: `a 1` becomes
    // `a 2` once `b` is there.
    root.render(names.map((name) => <Host key={`${name} ${hosts.size}`} name={name} />));
  },
  hide: () => root.render(null),
  /** The number in the frame under the pointer; null until there is one. */
  previewedFrame: () => {
    const canvas = document.querySelector<HTMLCanvasElement>('.mp-preview');
    // Only an inline opacity of exactly 1 counts as a preview that is shown.
    return canvas?.style.opacity === '1' ? readFrameNumber(canvas) : null;
  },
  host: (name: string) => hosts.get(name)?.getState(),
  change: (name: string, hosted: Partial<Hosted>) => hosts.get(name)?.setState(hosted),
};

declare global {
  interface Window {
    pools: typeof pools;
  }
}

window.pools = pools;
