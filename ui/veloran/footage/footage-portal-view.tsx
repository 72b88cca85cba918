import {
  type ComponentType,
  type Context,
  memo,
  use,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { createPortal } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createStore } from 'zustand/vanilla';
import { ErrorBoundary } from '../../kit/error-boundary.tsx';
import { deepEqual } from '../../shared/deep-equal.ts';
import type { FootageStoreMaker } from './footage-store-context.ts';

/**
 * Footage pools are heavy, and the pages around them redraw often. Inside a footage store all pools
 * are drawn by one root of their own, which hears of a page's redraw only when it changes them.
 */

type Callback = (...args: unknown[]) => unknown;

/** The latest properties; its snapshot changes only when they differ in more than new callbacks. */
const createPropsStore = <Props extends object>(first: Props) => {
  const forwarders = new Map<string, Callback>();
  let latest = first;

  const forwarderOf = (name: string): Callback => {
    const made = forwarders.get(name);
    if (made) return made;
    const forward: Callback = (...args) => {
      const current = latest[name as keyof Props];
      return typeof current === 'function' ? current(...args) : undefined;
    };
    forwarders.set(name, forward);
    return forward;
  };

  const snapshotOf = (props: Props): Props =>
    Object.fromEntries(
      Object.entries(props).map(([name, value]) => [
        name,
        typeof value === 'function' ? forwarderOf(name) : value,
      ]),
    ) as Props;

  const { getState, setState, subscribe } = createStore(() => snapshotOf(first));
  return {
    id: crypto.randomUUID(),
    read: getState,
    subscribe,
    update: (props: Props) => {
      latest = props;
      const next = snapshotOf(props);
      if (!deepEqual(next, getState())) setState(next, true);
    },
  };
};

type PropsStore<Props extends object> = ReturnType<typeof createPropsStore<Props>>;

export const createFootagePortalView = <Props extends object>(
  Pool: ComponentType<Props>,
  StoreContext: Context<FootageStoreMaker | null>,
): ComponentType<Props> => {
  const PoolBody = memo(({ store }: { store: PropsStore<Props> }) => (
    <Pool {...useSyncExternalStore(store.subscribe, store.read)} />
  ));

  const openRoot = (store: FootageStoreMaker, forget: () => void) => {
    const root = createRoot(document.createElement('div'));
    const views = new Map<PropsStore<Props>, Element>();
    let isOpen = true;
    const draw = () =>
      root.render(
        <StoreContext value={store}>
          {[...views].map(([props, target]) =>
            // Pools share a root: a failure that left its portal would take them all off the screen.
            createPortal(
              <ErrorBoundary>
                <PoolBody store={props} />
              </ErrorBoundary>,
              target,
              props.id,
            ),
          )}
        </StoreContext>,
      );
    return {
      mount: (props: PropsStore<Props>, target: Element) => {
        views.set(props, target);
        draw();
        return () => {
          views.delete(props);
          draw();
          // Another pool may take its place before this task ends.
          queueMicrotask(() => {
            if (views.size > 0 || !isOpen) return;
            isOpen = false;
            forget();
            root.unmount();
          });
        };
      },
    };
  };

  const roots = new WeakMap<FootageStoreMaker, ReturnType<typeof openRoot>>();
  const rootOf = (store: FootageStoreMaker) => {
    const root = roots.get(store) ?? openRoot(store, () => roots.delete(store));
    roots.set(store, root);
    return root;
  };

  const Placeholder = ({ store, props }: { store: FootageStoreMaker; props: Props }) => {
    const target = useRef<HTMLDivElement>(null);
    const [ownProps] = useState(() => createPropsStore(props));
    useLayoutEffect(() => ownProps.update(props));
    useLayoutEffect(
      () => rootOf(store).mount(ownProps, target.current as Element),
      [store, ownProps],
    );
    return <div ref={target} style={{ display: 'contents' }} />;
  };

  return (props) => {
    const store = use(StoreContext);
    return store ? <Placeholder store={store} props={props} /> : <Pool {...props} />;
  };
};
