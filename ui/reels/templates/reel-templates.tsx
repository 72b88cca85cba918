/*
 * Draws the reel templates as selectable cards and takes the user from a template through footage
 * to a finished film. One store, made when the screen mounts, holds the selection, the hovered
 * card, the footage and the single reel in the making; the cards read it and call its methods, and
 * keep no state of their own. The selected card alone shows progress and buttons, so what these do
 * applies to the template they stand under.
 */
import './reel-templates.css';
import { Check } from 'lucide-react';
import { type MouseEvent, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { ReelTemplate } from '../../../common/bridge/pipeline.ts';
import { Button, Spinner } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { ShowProjects, type WayToProjects } from '../../kit/show-projects.tsx';
import { line } from '../../service/request-while-heard.ts';
import { ReelBoard } from '../board/reel-board.tsx';
import { ReelTemplatePreview } from './template-preview.tsx';
import { createTemplates, progressText, type Templates } from './templates.ts';

interface CardProps {
  template: ReelTemplate;
  templates: Templates;
}

const Reel = ({ url }: { url: string }) => (
  // biome-ignore lint/a11y/useMediaCaption: a wedding film has none
  <video className="template-reel" src={url} controls playsInline />
);

/** A button's click is none on its card. */
const act = (work: () => Promise<void>) => (event: MouseEvent) => {
  // Without this, “Other footage” on a failed card would also run the card's select, which sets
  // the status back to idle and wipes the error before new footage is chosen.
  event.stopPropagation();
  void work();
};

/** How the reel of the selected card is getting on, and what can be done for it. */
const Progress = ({ templates }: Pick<CardProps, 'templates'>) => {
  const state = useStore(templates.state);
  const { status, footage } = state;
  const text = progressText(state, useStore(line));
  // The status is asked before the footage, because the footage stays in the store while a reel is
  // made and after it. What is left is idle or error: with footage at hand both offer Generate, so
  // a failed reel can be tried again with the same files.
  if (status === 'creating')
    return (
      <span role="status">
        <Spinner />
        {text}
      </span>
    );
  if (status === 'ready')
    return (
      <span role="status" className="template-ready">
        <Check aria-hidden="true" />
        Ready
      </span>
    );
  if (!footage) return <Button onClick={act(templates.chooseFootage)}>Upload footage</Button>;
  return (
    <Button className="template-generate" onClick={act(templates.generate)}>
      Generate
    </Button>
  );
};

const Card = ({ template, templates }: CardProps) => {
  // The store knows a card by this id, and generate sends it on as the template's id; the root
  // steps in where a template has none.
  const { template_id: id = template.root, duration_seconds = 0 } = template;
  const isSelected = useStore(templates.state, ({ selectedId }) => selectedId === id);
  const isHovered = useStore(templates.state, ({ hoveredId }) => hoveredId === id);
  const { status, resultUrl, manifest, error } = useStore(templates.state);
  // The store holds one result, so the film belongs to the selected card; the others keep their
  // preview.
  const film = isSelected && status === 'ready' ? resultUrl : null;
  const select = () => templates.select(id);
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds buttons of its own
    <div
      className="template-card"
      role="button"
      tabIndex={0}
      aria-label={`Template of ${Math.round(duration_seconds)} seconds`}
      aria-pressed={isSelected}
      data-finished={film !== null}
      onClick={select}
      onKeyDown={({ key, target, currentTarget }) => {
        // Keys pressed on the buttons inside bubble up to here. Only a key on the card itself
        // selects it, so Enter on Generate is not taken for a selection too.
        if (target === currentTarget && (key === 'Enter' || key === ' ')) select();
      }}
      onPointerEnter={() => templates.hover(id)}
      onPointerLeave={() => templates.leave(id)}
    >
      {film && manifest ? (
        <ReelBoard manifest={manifest} resultUrl={film} />
      ) : (
        <div className="template-picture">
          {film ? (
            <Reel url={film} />
          ) : (
            <ReelTemplatePreview template={template} playing={isHovered && status !== 'creating'} />
          )}
        </div>
      )}
      <div className="template-line">
        <b>{Math.round(duration_seconds)}s</b>
        {isSelected && <Progress templates={templates} />}
      </div>
      {isSelected && status === 'error' && (
        <div className="template-error">
          <p role="alert">{error}</p>
          <Button kind="quiet" size="small" onClick={act(templates.chooseFootage)}>
            Other footage
          </Button>
        </div>
      )}
    </div>
  );
};

const Cards = ({ templates, ...way }: Pick<CardProps, 'templates'> & WayToProjects) => {
  const known = useStore(templates.state, (state) => state.templates);
  // Null means still loading, an empty list that nothing was found. A failed load also gives an
  // empty list, so the spinner does not stay for good.
  if (!known)
    return (
      <p className="templates-none" role="status">
        <Spinner />
        Loading…
      </p>
    );
  if (known.length === 0)
    return <p className="templates-none">No reel templates are available yet.</p>;
  return (
    <>
      <PageHead title="Reels" line="Pick a template, add your footage, and we'll create your reel.">
        <ShowProjects {...way} />
      </PageHead>
      <div className="template-cards">
        {known.map((template) => (
          <Card key={template.root} template={template} templates={templates} />
        ))}
      </div>
    </>
  );
};

/** Reels that the service makes after templates. */
export const ReelTemplates = (way: WayToProjects) => {
  // The function itself is passed, so React calls it for the first render and the same store lasts
  // as long as the screen.
  const [templates] = useState(createTemplates);
  // The effect's cleanup is what show returns: it marks the screen as left, after which a running
  // reel no longer writes to the store.
  useEffect(templates.show, []);
  return (
    <div className="templates">
      <Cards templates={templates} {...way} />
    </div>
  );
};
