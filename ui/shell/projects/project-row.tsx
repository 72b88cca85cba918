/*
 * Lays out a row of the projects list, whatever kind of project it stands for. The caller hands in
 * the poster, texts, buttons and menu ready-made, and the row adds the editable name, the date and
 * the button that opens it. Without `onOpen` that button is left out, while the name and the menu
 * keep working.
 */
import { Ellipsis } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../../kit/controls.tsx';
import { Menu, type MenuItem } from '../../kit/menu.tsx';
import { InlineNameEditor } from './inline-name-editor.tsx';

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/**
 * Day first and in the computer's own time zone, as 07/03/2024 for 7 March. Months count from 0 in
 * JavaScript, hence the 1 added.
 */
const dateOf = (time: number): string => {
  const date = new Date(time);
  const day = [date.getDate(), date.getMonth() + 1].map(twoDigits).join('/');
  return `${day}/${date.getFullYear()}`;
};

/** 24 hours. */
export const clockOf = (time: number): string => {
  // Both parts are padded, so five past nine reads 09:05.
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(':');
};

interface Props {
  poster: ReactNode;
  name: string;
  meta: ReactNode;
  /** Why it failed. */
  metaTitle?: string;
  /** What a click does, or why it does nothing. */
  title?: string;
  /**
   * In milliseconds, as `Date` takes it; 0 means unknown and leaves the column empty.
   */
  time: number;
  onOpen?: () => void;
  onRename: (name: string) => void;
  menu: readonly MenuItem[];
  /** Left of the menu. */
  action?: ReactNode;
  /** Right of the menu. */
  remove?: ReactNode;
}

/** One project of the list: a click anywhere but on its name and its buttons opens it. */
export const ProjectRow = (props: Props) => {
  // `title` serves twice, as the tooltip of the row and as the start of the open button's spoken
  // label, so give one whenever `onOpen` is given.
  const { poster, name, meta, metaTitle, title, time, onOpen, onRename, menu } = props;
  return (
    <li className="project-row" title={title}>
      {onOpen && (
        <button
          type="button"
          className="project-open"
          aria-label={`${title} ${name || 'Untitled'}`}
          onClick={onOpen}
        />
      )}
      {poster}
      <div className="project-text">
        <InlineNameEditor name={name} onRename={onRename} />
        <p title={metaTitle}>{meta}</p>
      </div>
      <p className="project-time">
        {time > 0 && (
          <>
            {dateOf(time)} <span>{clockOf(time)}</span>
          </>
        )}
      </p>
      <div className="project-actions">
        {props.action}
        <Menu
          label="Project"
          align="end"
          items={menu}
          trigger={(trigger) => (
            <IconButton label="More" className="project-more" {...trigger}>
              <Ellipsis aria-hidden="true" />
            </IconButton>
          )}
        />
        {props.remove}
      </div>
    </li>
  );
};
