#!/usr/bin/env python3
"""Writes the engine's classes, values and functions as C++ headers and bodies, from what the engine tells about itself.

    generate.py ENGINE INTO FOLDER...

ENGINE starts the engine. INTO gets `include` and `src`, and keeps the engine's descriptions. Of the engine's classes,
those come whose headers the sources in the FOLDERs include, with all that their signatures need. Their methods are all
declared, but only those that the sources may mean get a body. A file whose text stays the same isn't touched, so that
nothing is compiled in vain.
"""
import json
import re
import subprocess
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
PARTS = 8
OPAQUE = ("String StringName NodePath Callable Signal Dictionary Array PackedByteArray PackedInt32Array PackedInt64Array "
          "PackedFloat32Array PackedFloat64Array PackedStringArray PackedVector2Array PackedVector3Array "
          "PackedColorArray PackedVector4Array").split()
BEFORE_VARIANT = OPAQUE[:3]
ELEMENTS = {"Byte": "uint8_t", "Int32": "int32_t", "Int64": "int64_t", "Float32": "float", "Float64": "double"}
OPERATORS = {"==": "EQUAL", "!=": "NOT_EQUAL", "<": "LESS", "<=": "LESS_EQUAL", ">": "GREATER", ">=": "GREATER_EQUAL",
             "+": "ADD"}
# Names that C++ keeps to itself.
RENAMED = {"new": "new_", "typeof": "type_of"}


def snake(name):
    """The name of a class as that of its header: CharacterBody2D is character_body2d."""
    return re.sub(r"(?<=[a-z])(?=[A-Z])|(?<=[A-Z0-9])(?=[A-Z][a-z])", "_", name).lower()


def described(engine, folder):
    """What the engine tells about itself, asked anew when the engine is another."""
    version = subprocess.run([engine, "--version"], capture_output=True, text=True, check=True).stdout
    known = folder / "version"
    if not known.exists() or known.read_text() != version:
        folder.mkdir(parents=True, exist_ok=True)
        asked = subprocess.run([engine, "--headless", "--dump-extension-api", "--dump-gdextension-interface"],
                               cwd=folder, capture_output=True, text=True)
        if not (folder / "extension_api.json").exists():
            sys.exit(f"{engine} doesn't describe itself; is it the engine's editor build?\n{asked.stdout}{asked.stderr}")
        known.write_text(version)
    return json.loads((folder / "extension_api.json").read_text()), (folder / "gdextension_interface.h").read_text()


class Binding:
    def __init__(self, api, interface, into, folders):
        self.api, self.interface, self.into = api, interface, into
        self.classes = {c["name"]: c for c in api["classes"]}
        self.classes["ClassDBSingleton"] = self.classes.pop("ClassDB")
        self.builtins = {c["name"]: c for c in api["builtin_classes"]}
        self.singletons = {s["type"]: s["name"] for s in api["singletons"]}
        sizes = next(s for s in api["builtin_class_sizes"] if s["build_configuration"] == "float_64")
        self.sizes = {s["name"]: s["size"] for s in sizes["sizes"]}
        sources = [f.read_text() for folder in [*folders, HERE] for f in Path(folder).rglob("*")
                   if f.suffix in (".h", ".hpp", ".cpp", ".inc")]
        self.words = {word for text in sources for word in re.findall(r"\w+", text)}
        self.chosen = self.choose(sources)
        self.written = set()

    def write(self, name, text):
        path = self.into / name
        self.written.add(path)
        if not path.exists() or path.read_text() != text:
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(text)

    # ---- Which classes ----

    def choose(self, sources):
        by_header = {snake(name): name for name in self.classes}
        asked = {"ClassDBSingleton", "RefCounted"}
        for source in sources:
            for header in re.findall(r"<godot_cpp/classes/(\w+)\.hpp>", source):
                if header in by_header:
                    asked.add(by_header[header])
        chosen = set()
        while asked:
            name = asked.pop()
            if name not in chosen:
                chosen.add(name)
                asked |= {self.classes[name].get("inherits"), *self.enum_owners(name)} & set(self.classes)
        return chosen

    def enum_owners(self, name):
        """The classes whose enumerations stand in a class's signatures."""
        return {t.split("::")[1].split(".")[0].replace("ClassDB", "ClassDBSingleton")
                for m in self.classes[name].get("methods", []) for t in types_of(m)
                if t.startswith(("enum::", "bitfield::")) and "." in t} - {name, "Variant"}

    def usable(self, method):
        """Whether all that a method names is there. Raw pointers aren't for scripts, nor for us."""
        return all("*" not in t and all(part not in self.classes or part in self.chosen for part in re.split("::|;", t))
                   for t in types_of(method))

    # ---- Types ----

    def counted(self, name):
        return self.classes[name]["is_refcounted"]

    def type(self, told):
        """A type as C++ has it: `told` is an argument or a result of the description."""
        name, meta = told["type"], told.get("meta")
        if name == "int":
            return {None: "int64_t", "char32": "char32_t"}.get(meta, f"{meta}_t")
        if name == "float":
            return "float" if meta == "float" else "double"
        kind, _, rest = name.partition("::")
        if kind == "enum":
            return rest.replace("ClassDB.", "ClassDBSingleton.").replace(".", "::")
        if kind == "bitfield":
            return f"BitField<{rest.replace('.', '::')}>"
        if kind in ("typedarray", "typeddictionary"):
            held = ", ".join(self.type({"type": t.split(":")[-1]}).removesuffix(" *") for t in rest.split(";"))
            return ("TypedArray" if kind == "typedarray" else "TypedDictionary") + f"<{held}>"
        if name in self.classes:
            return f"Ref<{name}>" if self.counted(name) else f"{name} *"
        return name

    def parameter(self, argument, with_default):
        type = self.type(argument)
        plain = type.endswith("*") or "::" in argument["type"] and argument["type"][0] in "eb" or type[0].islower()
        text = (type if type.endswith("*") else type + " ") if plain else f"const {type} &"
        text += "p_" + argument["name"]
        return text + " = " + self.default(argument, type) if with_default and "default_value" in argument else text

    def default(self, argument, type):
        value = argument["default_value"]
        if type.endswith("*"):
            return "nullptr"
        if argument["type"].startswith("enum"):
            return f"({type})({value})"
        if type in ("String", "StringName") and value not in ('""', '&""'):
            return value.lstrip("&")
        if value in ("null", '""', '&""', "[]", "{}") or re.match(r"Transform|NodePath|Array\[", value):
            return f"{type}()"
        return value

    def parameters(self, method, with_defaults):
        return ", ".join(self.parameter(a, with_defaults) for a in method.get("arguments", []))

    def result(self, method):
        told = method.get("return_value") or ({"type": method["return_type"]} if "return_type" in method else None)
        return self.type(told) if told else "void"

    def head(self, method, scope=""):
        """What a method's declaration and its body begin with."""
        result = self.result(method)
        return f"{result if result.endswith('*') else result + ' '}{scope}{cpp_name(method)}"

    def forward(self, names):
        return "".join(f"class {n};\n" for n in sorted(names))

    # ---- Methods ----

    def declare(self, method):
        const = " const" if method.get("is_const") else ""
        static = "static " if method.get("is_static") else ""
        if method.get("is_virtual"):
            return f"\tvirtual {self.head(method)}({self.parameters(method, False)}){const};\n"
        if not method["is_vararg"]:
            return f"\t{static}{self.head(method)}({self.parameters(method, True)}){const};\n"
        names = "".join(f"p_{a['name']}, " for a in method.get("arguments", []))
        parameters = self.parameters(method, True)
        back = "" if self.result(method) == "void" else "return "
        return (f"\ttemplate <typename... Args>\n"
                f"\t{static}{self.head(method)}({parameters}{', ' if parameters else ''}const Args &...p_args){const} {{\n"
                f"\t\tconst internal::Arguments arguments({names}p_args...);\n"
                f"\t\t{back}{cpp_name(method)}_with(arguments.list, arguments.COUNT);\n\t}}\n"
                f"\t{static}{self.head(method)}_with(const Variant *const *p_args, int p_count){const};\n")

    def body(self, owner, method, called, of="this"):
        """`called` makes the record that finds the method at its first call."""
        if cpp_name(method) not in self.words:
            return ""
        const = " const" if method.get("is_const") else ""
        result = self.result(method)
        back, given = ("", "") if result == "void" else ("return ", f"<{result}>")
        given = given or "<void>"
        if method["is_vararg"]:
            head, parameters = f"{self.head(method, owner + '::')}_with", "const Variant *const *p_args, int p_count"
            call = f"call_with{given}({of}, p_args, p_count)"
        else:
            head, parameters = self.head(method, owner + "::"), self.parameters(method, False)
            call = f"call{given}({', '.join([of] + ['p_' + a['name'] for a in method.get('arguments', [])])})"
        return (f"{head}({parameters}){const} {{\n\tstatic constinit internal::{called};\n"
                f"\t{back}method.{call};\n}}\n")

    def own_members(self, name):
        """What is written by hand for a class, and the names that it takes."""
        path = HERE / "members" / f"{snake(name)}.inc"
        if not path.exists():
            return "", set()
        text = path.read_text()
        return text, set(re.findall(r"^\t[^\t(]*?(\w+)\(", text, re.M))

    # ---- Values that the engine keeps to itself ----

    def value(self, name):
        told, type = self.builtins[name], "GDEXTENSION_VARIANT_TYPE_" + snake(name).upper()
        own, taken = self.own_members(name)
        element = re.match(r"Packed(\w+)Array", name)
        if element:
            own, taken = self.own_members("PackedArray")
            own = own.replace("ELEMENT", ELEMENTS.get(element[1], element[1])).replace("packed_array", snake(name))
            own = own.replace("PackedArray", name)
        header, bodies = "", ""
        for made in told["constructors"]:
            arguments = made.get("arguments", [])
            if made["index"] == 1 or made["index"] == 0 and name not in ("Array", "Dictionary"):
                continue
            header += f"\t{name}({self.parameters(made, False)});\n"
            passed = ", ".join(["this"] + ["p_" + a["name"] for a in arguments])
            bodies += (f"{name}::{name}({self.parameters(made, False)}) {{\n"
                       f"\tstatic constinit internal::Constructor constructor({type}, {made['index']});\n"
                       f"\tconstructor.make({passed});\n}}\n")
        for operator in told["operators"]:
            right = operator.get("right_type")
            if operator["name"] in OPERATORS and right in (name, "String", "StringName") and (
                    name + right != "StringNameStringName" or operator["name"] == "+"):
                right_type = "GDEXTENSION_VARIANT_TYPE_" + snake(right).upper()
                head = f"operator{operator['name']}(const {right} &p_other) const"
                header += f"\t{operator['return_type']} {head};\n"
                bodies += (f"{operator['return_type']} {name}::{head} {{\n\tstatic constinit internal::Operator asked("
                           f"GDEXTENSION_VARIANT_OP_{OPERATORS[operator['name']]}, {type}, {right_type});\n"
                           f"\treturn asked.of<{operator['return_type']}>(this, &p_other);\n}}\n")
        for method in told.get("methods", []):
            if method["name"] not in taken:
                header += self.declare(method)
                of = "nullptr" if method["is_static"] else "this"
                bodies += self.body(name, method, f"ValueMethod method({type}, \"{method['name']}\", {method['hash']})", of)
        first = name in BEFORE_VARIANT
        includes = {"String": ["core/kept.hpp", "variant/char_string.hpp"], "StringName": ["variant/string.hpp"],
                    "NodePath": ["variant/string_name.hpp"]}.get(name, ["variant/variant.hpp"])
        names = self.forward(set(OPAQUE) - {name} | {"Variant", "Object"}) if first else "class CallableCustom;\nclass Object;\n"
        self.write(f"include/godot_cpp/variant/{snake(name)}.hpp", f"""#pragma once

{"".join(f"#include <godot_cpp/{i}>" + chr(10) for i in includes)}
namespace godot {{

{names}
class {name} : public internal::Kept<{type}, {self.sizes[name] // 8}> {{
public:
{own}{header}}};

}} // namespace godot
""")
        return bodies

    def maths(self):
        """Vectors and their kin have headers written by hand. What these declare without a body, the engine answers."""
        bodies = ""
        for path in sorted((HERE / "include/godot_cpp/variant").glob("*.hpp")):
            for name, members in re.findall(r"^struct \[\[nodiscard\]\] (\w+) \{(.*?)^\};", path.read_text(), re.S | re.M):
                for static, result, method, parameters, const in re.findall(
                        r"^\t(static )?([\w ]+ )(\w+)\(([^;{}]*)\)( const)?;$", members, re.M):
                    told = next((m for m in self.builtins[name]["methods"] if m["name"] == method), None)
                    passed = re.findall(r"(p_\w+)(?:,| =|$)", parameters)
                    if method in self.words and told and len(passed) == len(told.get("arguments", [])):
                        type = "GDEXTENSION_VARIANT_TYPE_" + snake(name).upper()
                        bodies += (f"{result}{name}::{method}({re.sub(r' = ([^,()]|[(][^)]*[)])+', '', parameters)}){const} {{\n"
                                   f"\tstatic constinit internal::ValueMethod method({type}, \"{method}\", {told['hash']});\n"
                                   f"\treturn method.call<{result.strip()}>("
                                   f"{', '.join(['nullptr' if static else 'this'] + passed)});\n}}\n")
        return bodies

    # ---- Classes ----

    def enumerations(self, told, indent):
        return "".join(f"{indent}enum {e['name']} {{\n" +
                       "".join(f"{indent}\t{v['name']} = {v['value']},\n" for v in e["values"]) + f"{indent}}};\n"
                       for e in told)

    def cast_enumerations(self, told, scope):
        return "".join(f"VARIANT_{'BITFIELD' if e['is_bitfield'] else 'ENUM'}_CAST(godot::{scope}{e['name']})\n"
                       for e in told)

    def engine_class(self, name):
        told = self.classes[name]
        parent = told.get("inherits", "Wrapped")
        own, taken = self.own_members(name)
        engine_name = "ClassDB" if name == "ClassDBSingleton" else name
        methods = [m for m in told.get("methods", []) if m["name"] not in taken and self.usable(m)]
        members, virtuals = "", ""
        bodies = f"ENGINE_CLASS_BODIES({name}, {parent})\n"
        members += self.enumerations(told.get("enums", []), "\t")
        members += "".join(f"\tstatic constexpr int64_t {c['name']} = {c['value']};\n" for c in told.get("constants", []))
        if engine_name in self.singletons:
            members += f"\tstatic {name} *get_singleton();\n"
            bodies += (f"{name} *{name}::get_singleton() {{\n\tstatic constinit internal::Singleton singleton("
                       f"\"{self.singletons[engine_name]}\");\n\treturn singleton.get<{name}>();\n}}\n")
        for method in methods:
            members += self.declare(method)
            if method["is_virtual"]:
                virtuals += (f"\t\tr_list.note<&{name}::{method['name']}, decltype(&T::{method['name']})>("
                             f"\"{method['name']}\", {method['hash']}u);\n")
                const = " const" if method["is_const"] else ""
                body = "" if self.result(method) == "void" else " return {}; "
                bodies += f"{self.head(method, name + '::')}({self.parameters(method, False)}){const} {{{body}}}\n"
            else:
                of = "nullptr" if method["is_static"] else "this"
                record = f"ClassMethod method(\"{engine_name}\", \"{method['name']}\", {method['hash']})"
                bodies += self.body(name, method, record, of)
        includes = {"core/type_info.hpp", "variant/typed_array.hpp"} if parent == "Wrapped" else {f"classes/{snake(parent)}.hpp"}
        includes |= {f"classes/{snake(owner)}.hpp" for owner in self.enum_owners(name) & self.chosen}
        used = {part for m in methods for t in types_of(m) for part in re.split("::|;", t) if part in self.classes}
        self.write(f"include/godot_cpp/classes/{snake(name)}.hpp", f"""#pragma once

{"".join(f"#include <godot_cpp/{i}>" + chr(10) for i in sorted(includes))}
namespace godot {{

{self.forward(used - {name})}
class {name} : public {parent} {{
	ENGINE_CLASS({name}, {parent}, "{engine_name}")

public:
{own}{members}
	template <typename T>
	static void list_virtuals(internal::Virtuals &r_list) {{
		{parent}::template list_virtuals<T>(r_list);
{virtuals}	}}
}};

}} // namespace godot

{self.cast_enumerations(told.get("enums", []), name + "::")}{AFTER.get(name, "")}""")
        return bodies

    # ---- Everything ----

    def write_all(self):
        self.write("include/gdextension_interface.h", self.interface)
        self.write_interface()
        enums = [e for e in self.api["global_enums"] if "." not in e["name"]]
        self.write("include/godot_cpp/classes/global_constants.hpp",
                   f"#pragma once\n\nnamespace godot {{\n\n{self.enumerations(enums, '')}\n}} // namespace godot\n")
        self.write("include/godot_cpp/classes/global_constants_names.inc", self.cast_enumerations(enums, ""))
        bodies = [self.value(name) for name in OPAQUE] + [self.utilities(), self.maths(), self.questions()]
        bodies += [self.engine_class(name) for name in sorted(self.chosen)]
        self.write("include/godot_cpp/classes/all.hpp", "#pragma once\n\n" + "".join(
            f"#include <godot_cpp/classes/{snake(name)}.hpp>\n" for name in sorted(self.chosen)))
        self.write("src/known_classes.cpp", "#include <godot_cpp/classes/all.hpp>\n#include <godot_cpp/core/known_classes.hpp>\n\nnamespace godot::internal {\n\n"
                   "const KnownClass known_classes[] = {\n" +
                   "".join(f"\t{{&{name}::get_class_static, &{name}::_meet}},\n" for name in sorted(self.chosen)) +
                   "};\nconst int known_class_count = sizeof(known_classes) / sizeof(KnownClass);\n\n}\n")
        parts = [""] * PARTS
        for text in sorted(bodies, key=len, reverse=True):
            parts[min(range(PARTS), key=lambda i: len(parts[i]))] += text
        for i, part in enumerate(parts):
            self.write(f"src/bodies_{i}.cpp", "#include <godot_cpp/classes/all.hpp>\n#include <godot_cpp/core/call.hpp>\n#include <godot_cpp/core/class_db.hpp>\n"
                       f"#include <godot_cpp/variant/utility_functions.hpp>\n\nnamespace godot {{\n\n{part}\n}}\n")
        for path in (self.into / "include").rglob("*.hpp"):
            if path not in self.written:
                path.unlink()

    def write_interface(self):
        """Every function that the engine offers, as a pointer of its own name."""
        told = re.findall(r"@name (\w+)\n(?:(?!\*/).)*?\*/\s*typedef [^;]*?\(\*(\w+)\)\(", self.interface, re.S)
        header = self.api["header"]
        version = ", ".join(str(header["version_" + part]) for part in ("major", "minor", "patch"))
        self.write("include/godot_cpp/core/interface.hpp",
                   "#pragma once\n\n#include <gdextension_interface.h>\n\nnamespace godot::internal {\n\n" +
                   "".join(f"extern {type} {name};\n" for name, type in told) +
                   f"\ninline constexpr uint32_t DESCRIBED_VERSION[] = {{{version}}};\n"
                   f"inline constexpr char DESCRIBED_ENGINE[] = \"{header['version_full_name']}\";\n"
                   "void find_interface(GDExtensionInterfaceGetProcAddress p_find);\n\n}\n")
        self.write("src/interface.cpp", "#include <godot_cpp/core/interface.hpp>\n\nnamespace godot::internal {\n\n" +
                   "".join(f"{type} {name};\n" for name, type in told) +
                   "\nvoid find_interface(GDExtensionInterfaceGetProcAddress p_find) {\n" +
                   "".join(f"\t{name} = ({type})p_find(\"{name}\");\n" for name, type in told) + "}\n\n}\n")

    def utilities(self):
        members, bodies = "", ""
        for method in self.api["utility_functions"]:
            method = {"is_static": True, **method}
            members += self.declare(method)
            bodies += self.body("UtilityFunctions", method,
                                f"UtilityFunction method(\"{method['name']}\", {method['hash']})", "nullptr")
        self.write("include/godot_cpp/variant/utility_functions.hpp", "#pragma once\n\n"
                   "#include <godot_cpp/variant/variant.hpp>\n\nnamespace godot {\n\n"
                   f"class UtilityFunctions {{\npublic:\n{members}}};\n\n}}\n")
        return bodies

    def questions(self):
        """`ClassDB` answers as static functions what scripts ask of its object."""
        members, bodies = "", ""
        for method in self.classes["ClassDBSingleton"]["methods"]:
            parameters, passed = self.parameters(method, True), ["p_" + a["name"] for a in method.get("arguments", [])]
            asked = f"ClassDBSingleton::get_singleton()->{method['name']}"
            if method["is_vararg"]:
                members += (f"template <typename... Args>\nstatic {self.head(method)}({parameters}, const Args &...p_args) {{\n"
                            f"\treturn {asked}({', '.join(passed)}, p_args...);\n}}\n")
            else:
                members += f"static {self.head(method)}({parameters});\n"
                bodies += (f"{self.head(method, 'ClassDB::')}({self.parameters(method, False)}) {{\n"
                           f"\treturn {asked}({', '.join(passed)});\n}}\n") if method["name"] in self.words else ""
        self.write("include/godot_cpp/core/class_db_questions.inc", members)
        return bodies


def cpp_name(method):
    return RENAMED.get(method["name"], method["name"])


def types_of(method):
    told = method.get("arguments", []) + ([method["return_value"]] if "return_value" in method else [])
    return [t["type"] for t in told]


AFTER = {"RefCounted": "\n#include <godot_cpp/classes/ref.hpp>\n"}

if __name__ == "__main__":
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    engine, into = sys.argv[1], Path(sys.argv[2])
    Binding(*described(engine, into / "described"), into, sys.argv[3:]).write_all()
