import { Clapperboard, Film, Images, Smartphone } from 'lucide-react';
import type { ComponentType } from 'react';
import { ComingScreen } from './coming-screen.tsx';
import type { ProductMode } from './product.ts';

interface ProductScreen {
  mode: ProductMode;
  Screen: ComponentType<{ visible: boolean }>;
  /** Stays mounted, with its work and its state, while another screen is shown. */
  keepsAlive: boolean;
}

/** Each product and the screen it shows in the middle of the window. */
export const productScreens: ProductScreen[] = [
  {
    mode: 'zaze',
    keepsAlive: true,
    Screen: () => (
      <ComingScreen icon={Clapperboard} name="Full movie">
        The whole day, chapter by chapter. This version of Tovix does not make full movies yet.
      </ComingScreen>
    ),
  },
  {
    mode: 'veloran',
    keepsAlive: true,
    Screen: () => (
      <ComingScreen icon={Film} name="Highlights">
        The wedding day, cut to its music. This version of Tovix does not make highlights yet.
      </ComingScreen>
    ),
  },
  {
    mode: 'reel',
    keepsAlive: false,
    Screen: () => (
      <ComingScreen icon={Smartphone} name="Reels">
        Short films for a phone. This version of Tovix does not make reels yet.
      </ComingScreen>
    ),
  },
  {
    mode: 'highlights',
    keepsAlive: false,
    Screen: () => (
      <ComingScreen icon={Images} name="Media pool">
        This is where projects of older versions open. This version does not open them yet.
      </ComingScreen>
    ),
  },
];
