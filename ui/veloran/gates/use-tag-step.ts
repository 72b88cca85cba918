import { useStore } from 'zustand';
import { useFilm, useFlow } from '../flow/context.ts';

/** What the step says on screen: it follows from the film, from where its files are and from the gate. */
export const useTagStep = <Part>(read: () => Part): Part => {
  const { footage, frameRates } = useFlow();
  useStore(footage.state);
  useStore(frameRates.state, ({ gate }) => gate);
  return useFilm(read);
};
