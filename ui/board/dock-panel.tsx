import './dock-panel.css';
import type { ComponentProps, CSSProperties } from 'react';
import { FloatingWindow } from '../kit/floating-window.tsx';
import { useDockTop } from './viewer/dock-top.ts';

/** What a button of the board's dock opens. */
export const DockPanel = (props: ComponentProps<typeof FloatingWindow>) => (
  <FloatingWindow
    className="vel-dockpanel"
    style={{ '--dock-top': `${useDockTop()}px` } as CSSProperties}
    {...props}
  />
);
