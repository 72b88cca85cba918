"""Describes a template pack, or makes a reel after it: `load` and `generate`."""

import argparse
import json
import os
import sys
from typing import Dict, List

sys.dont_write_bytecode = True
sys.path.insert(0, os.path.dirname(os.path.dirname(os.path.abspath(__file__))))

import cutting  # noqa: E402
from cutting import Shot, tell  # noqa: E402

VIDEOS = (".mp4", ".mov", ".m4v", ".mxf", ".mkv", ".mts", ".m2ts")
RESERVES = 10


def say(event: dict) -> None:
    print(json.dumps(event, ensure_ascii=False), flush=True)


def fail(error: str, message: str) -> None:
    say({"ok": False, "error": error, "message": message})
    sys.exit(1)


def load(pack: str) -> dict:
    """The pack's template, with the paths of its files; ends the program when it is broken."""
    root = os.path.realpath(pack)

    def inside(name: str) -> str:
        path = os.path.realpath(os.path.join(root, name))
        if os.path.commonpath([root, path]) != root or not os.path.isfile(path):
            raise ValueError(f"no file of the pack: {name}")
        return path

    try:
        with open(inside("template.json"), encoding="utf-8") as file:
            template = json.load(file)
        slots = [
            {
                "start_seconds": float(slot["start_seconds"]),
                "reference_frame": inside(slot["reference_frame"]),
            }
            for slot in template["slots"]
        ]
        ends = [slot["start_seconds"] for slot in slots[1:]] + [float(template["duration_seconds"])]
        if not slots or any(end <= slot["start_seconds"] for slot, end in zip(slots, ends)):
            raise ValueError("its slots are not in order")
        return {
            "ok": True,
            "template_id": str(template["template_id"]),
            "duration_seconds": ends[-1],
            "reference_board": inside(template["reference_board"]),
            "audio": inside(template["audio"]),
            "slots": slots,
        }
    except (OSError, ValueError, KeyError, TypeError) as problem:
        fail("template_invalid", f"{os.path.basename(root)}: {problem}")
        raise


def find_videos(folder: str) -> Dict[str, float]:
    """Seconds of each video, by its path inside the folder."""
    paths = [os.path.join(at, name) for at, _, names in os.walk(folder) for name in names]
    # The application accepts no shot from outside the folder.
    videos = sorted(p for p in paths if p.lower().endswith(VIDEOS) and not os.path.islink(p))
    lengths = {os.path.relpath(path, folder): cutting.seconds_of(path) for path in videos}
    return {path: seconds for path, seconds in lengths.items() if seconds > 0}


def choose(template: dict, videos: Dict[str, float]) -> List[dict]:
    """For each slot a shot, and those that would fit in its place: the next ones of the day."""
    starts = [slot["start_seconds"] for slot in template["slots"]]
    ends = [*starts[1:], template["duration_seconds"]]
    lengths = [end - start for start, end in zip(starts, ends)]
    parts = max(1, -(-(len(starts) + RESERVES) // len(videos)))
    moments = [(path, seconds, part) for path, seconds in videos.items() for part in range(parts)]
    # Cameras count from 1 on each card: shots of clips with one name are counted through.
    stems = [os.path.splitext(os.path.basename(path))[0] for path, _, _ in moments]
    names = [f"{stem}-{stems[: at + 1].count(stem):02}" for at, stem in enumerate(stems)]

    def candidate(at: int, length: float) -> dict:
        path, seconds, part = moments[at % len(moments)]
        # People hold the camera steadily between the start and the end of a clip.
        start = round(max(0.0, seconds - length) * (part + 0.5) / parts, 3)
        name = names[at % len(moments)]
        return {"candidate_id": name, "file": path, "start": start, "duration": length}

    slots = []
    for index, (start, length) in enumerate(zip(starts, lengths)):
        first = index * len(moments) // len(starts)
        reserves = range(first + 1, first + min(RESERVES + 1, len(moments)))
        slots.append(
            {
                "slot_id": index + 1,
                "start_seconds": start,
                "primary": candidate(first, length),
                "reserves": [candidate(at, length) for at in reserves],
            }
        )
    return slots


def generate(template: dict, footage: str, output: str, renders: bool) -> None:
    tell(0, cutting.SCANNING)
    videos = find_videos(footage)
    if not videos:
        fail("no_footage", "The folder holds no video that can be read.")
    slots = choose(template, videos)
    choices = {"template_id": template["template_id"], "slots": slots}
    with open(os.path.join(output, "choices_manifest.json"), "w", encoding="utf-8") as manifest:
        json.dump(choices, manifest, ensure_ascii=False)
    say({"ok": True, "event": "chosen", "slots": len(slots)})
    if not renders:
        return
    shots = [
        Shot(os.path.join(footage, shot["file"]), shot["start"], shot["duration"])
        for shot in (slot["primary"] for slot in slots)
    ]
    reel = os.path.join(os.path.abspath(output), "reel.mp4")
    cutting.render_film(shots, cutting.UPRIGHT, template["audio"], reel, tell)
    say({"ok": True, "event": "rendered"})


def main() -> None:
    cutting.speak_utf8()
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("command", choices=["load", "generate"])
    parser.add_argument("--template", required=True)
    parser.add_argument("--footage-dir")
    parser.add_argument("--output-dir")
    parser.add_argument("--render", action="store_true")
    wanted = parser.parse_args()
    template = load(wanted.template)
    if wanted.command == "load":
        say(template)
        return
    if not wanted.footage_dir or not wanted.output_dir:
        parser.error("generate needs --footage-dir and --output-dir")
    generate(template, wanted.footage_dir, wanted.output_dir, wanted.render)


if __name__ == "__main__":
    main()
