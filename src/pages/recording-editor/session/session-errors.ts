/*
 * Provides the texts that users see when opening, recovering, saving or importing fails. Failures
 * with a fixed wording are constants, built once when the module loads. Failures that name a file
 * are exceptions, which build their text when they are thrown and carry it in `forUser`.
 * `describeOpenFailure` connects the two kinds by choosing the text for whatever was thrown while
 * opening.
 */
import { isDiskFull } from '#contracts/base/is-disk-full';
import { type AppUiError, createAppUiError } from '#page-services/app-ui-error';

/**
 * Has to stay above the constants, because they call it while the module loads.
 */
const error = (title: string, message: string, detail: string) =>
  createAppUiError(title, message, { detail, actionLabel: 'Dismiss' });

export const RECORDING_OPEN_ERROR = error(
  "Couldn't open recording",
  "The recording couldn't be loaded into the editor.",
  'Try opening it again. If it keeps failing, the recording file may be missing or unreadable.',
);

const VIDEO_FORMAT_ERROR = error(
  "Couldn't open recording",
  "The video's format can't be opened.",
  'Convert it to an MP4 file with H.264 and open that.',
);

/** Thrown if a video file exists, but can't be played. */
export class VideoFormatError extends Error {}

export const NO_ROOM_ERROR = error(
  "Couldn't open recording",
  'There is not enough room on the disk for a copy of the video.',
  'Free some space, then open it again.',
);

/**
 * Accepts any thrown value. A lost video brings its own text, a full disk and an unplayable format
 * have fixed ones, and everything else gets the general message.
 */
export const describeOpenFailure = (failure: unknown): AppUiError => {
  if (failure instanceof LostVideoError) return failure.forUser;
  if (isDiskFull(failure)) return NO_ROOM_ERROR;
  return failure instanceof VideoFormatError ? VIDEO_FORMAT_ERROR : RECORDING_OPEN_ERROR;
};

export const RECOVERY_ERROR = error(
  'Recovery is unavailable',
  'Lumarek can’t preserve recent edits in the background.',
  'Check available disk space. You can keep editing, but save the project before closing.',
);

const STILL_OPEN = 'Your work is still open in the editor.';
/**
 * Extends `STILL_OPEN`, so the user is told first that nothing is lost from the editor, and then
 * what to check.
 */
const CHECK_DISK = `${STILL_OPEN} Check free disk space and folder permissions, then try saving again.`;
const NOT_SAVED = "The project couldn't be saved to disk.";

export const SAVE_ERROR = error("Couldn't save project", NOT_SAVED, CHECK_DISK);
export const SAVE_AS_ERROR = error("Couldn't save project", NOT_SAVED, STILL_OPEN);
export const SAVE_AFTER_EXPORT_ERROR = error(
  "Couldn't save project",
  "The export finished, but the project couldn't be saved to disk.",
  CHECK_DISK,
);

const MAX_NAMED = 5;

/** Returns a list such as "the background picture, the image overlay at 0:05, and 3 others". */
function listNames(names: readonly string[]): string {
  // The rest is summed up only if it has at least two names. Seven names give five and "2 others".
  // Six names are all listed, because "1 others" would be wrong and take as much room as the name
  // itself.
  const others = names.length - MAX_NAMED;
  return new Intl.ListFormat('en').format(others > 1 ? [...names.slice(0, MAX_NAMED), `${others} others`] : names);
}

/** Thrown if files of the open project were deleted or moved. More disk space wouldn't help. */
export class MissingMediaError extends Error {
  readonly forUser: AppUiError;

  /**
   * `names` must have at least one entry, because the first letter of the list is capitalised
   * below. `remedy` is an instruction without a full stop, since ", then try saving again." is
   * added to it.
   */
  constructor(names: readonly string[], remedy: string) {
    // Duplicates are removed before the names are counted, so two clips with the same description
    // don't use up two of the five places.
    const list = listNames([...new Set(names)]);
    const message = `${list[0]!.toUpperCase()}${list.slice(1)} can't be found on the disk any more.`;
    super(message);
    this.forUser = error("Couldn't save project", message, `${STILL_OPEN} ${remedy}, then try saving again.`);
  }
}

/** Thrown if the project or video of recovered work is missing. The edits are kept until it is back. */
export class LostVideoError extends Error {
  readonly forUser: AppUiError;

  /**
   * `place` is shown to the user as it is. `restoreCheckpoint` passes the project folder if the
   * video belongs to one, otherwise the path of the video.
   */
  constructor(place: string) {
    super(`"${place}" can't be found on the disk any more.`);
    // `this.message` is available because `super` has already set it, so the log and the user get
    // the same sentence.
    this.forUser = error(
      "Couldn't continue editing",
      this.message,
      'Your edits wait in the dock. Put it back to where it was, then continue editing.',
    );
  }
}

const ASSETS_MISSING = 'One or more project assets are missing or unreadable.';
const CHECK_ASSETS = 'Check that the project folder still contains its assets directory and try again.';

/** Shown after a project has opened without a missing camera video, voiceover or image. */
export const INCOMPLETE_PROJECT_NOTICE = error(
  'Part of this project is missing',
  ASSETS_MISSING,
  'The project opened without them. Saving it leaves them out.',
);

/**
 * Shared by opening and importing. `verb` is a participle that completes a sentence: 'imported'
 * gives "can't be imported here yet". The version error has its own title and ignores `title`.
 */
const describeReadFailures = (title: string, verb: string) => ({
  corrupted: error(
    title,
    'This project file is corrupted or unreadable.',
    'Try another project or restore this one from a backup.',
  ),
  version: error(
    'Unsupported project version',
    `This project was created by a different app version and can't be ${verb} here yet.`,
    'Update the app or export the project again from the original version.',
  ),
  assets: error(title, ASSETS_MISSING, CHECK_ASSETS),
});

export const OPEN_ERRORS = {
  ...describeReadFailures("Couldn't open project", 'opened'),
  folder: error(
    "Couldn't open project",
    "The selected folder couldn't be opened as an Lumarek project.",
    'Make sure the project folder exists and contains a valid project.json file.',
  ),
};

/**
 * Has the same keys as `OPEN_ERRORS`, plus `empty` for a project that has no source video to offer
 * as a clip.
 */
export const IMPORT_ERRORS = {
  ...describeReadFailures("Couldn't import project clip", 'imported'),
  folder: error(
    "Couldn't import project clip",
    "The selected folder couldn't be opened as a project.",
    'Choose a valid Lumarek project folder and try again.',
  ),
  empty: error(
    "Couldn't import project clip",
    "This project doesn't contain any source video to import as a clip.",
    'Open the project directly instead of importing it as a clip.',
  ),
};
