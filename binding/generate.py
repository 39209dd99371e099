#!/usr/bin/env python3
"""Writes the engine's classes, values and functions as C++ headers and bodies, from what the engine tells about itself.

    generate.py ENGINE INTO FOLDER...

ENGINE starts the engine. INTO gets `include` and `src`, and keeps the engine's descriptions. Of the engine's classes,
those come whose headers the sources in the FOLDERs include, with all that their signatures need. Their methods are all
declared, but only those whose names stand somewhere in the sources get a body, and only if all their classes have come:
when the linker misses one, include its classes. A file whose text stays the same isn't touched, so that nothing is
compiled in vain.
"""
import json
import re
import subprocess
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
# How many sources the bodies are spread over.
PARTS = 8

# Values of which only the engine knows how they look. A Variant can hold each, and the first three come before it.
KEPT = ("String StringName NodePath Callable Signal Dictionary Array PackedByteArray PackedInt32Array PackedInt64Array "
        "PackedFloat32Array PackedFloat64Array PackedStringArray PackedVector2Array PackedVector3Array "
        "PackedColorArray PackedVector4Array").split()
NEEDS = {"String": ["core/kept.hpp", "variant/char_string.hpp"], "StringName": ["variant/string.hpp"],
         "NodePath": ["variant/string_name.hpp"]}
ELEMENTS = {"Byte": "uint8_t", "Int32": "int32_t", "Int64": "int64_t", "Float32": "float", "Float64": "double"}
OPERATORS = {"==": "EQUAL", "!=": "NOT_EQUAL", "<": "LESS", "<=": "LESS_EQUAL", ">": "GREATER", ">=": "GREATER_EQUAL",
             "+": "ADD"}
# Names that C++ keeps to itself.
RENAMED = {"new": "new_", "typeof": "type_of"}


def main():
    if len(sys.argv) < 3:
        sys.exit(__doc__)
    engine, into = sys.argv[1], Path(sys.argv[2])
    api, interface = described(engine, into / "described")
    sources = [path.read_text() for folder in [*sys.argv[3:], HERE] for path in Path(folder).rglob("*")
               if path.suffix in (".h", ".hpp", ".cpp", ".inc")]
    Binding(api, into, sources).write_all(interface)


def described(engine, folder):
    """What the engine tells about itself, asked anew when the engine is another."""
    try:
        version = subprocess.run([engine, "--version"], capture_output=True, text=True, check=True).stdout
    except (OSError, subprocess.CalledProcessError) as error:
        sys.exit(f"The engine doesn't start: {error}")
    known = folder / "version"
    if not known.exists() or known.read_text() != version:
        folder.mkdir(parents=True, exist_ok=True)
        asked = subprocess.run([engine, "--headless", "--dump-extension-api", "--dump-gdextension-interface"],
                               cwd=folder, capture_output=True, text=True)
        if not (folder / "gdextension_interface.h").exists():
            sys.exit(f"{engine} doesn't describe itself. Is it the engine with its editor?\n{asked.stdout}{asked.stderr}")
        known.write_text(version)
    return json.loads((folder / "extension_api.json").read_text()), (folder / "gdextension_interface.h").read_text()


def snake(name):
    """The name of a class as that of its header: CharacterBody2D is character_body2d."""
    return re.sub(r"(?<=[a-z])(?=[A-Z])|(?<=[A-Z0-9])(?=[A-Z][a-z])", "_", name).lower()


def variant_type(name):
    return "GDEXTENSION_VARIANT_TYPE_" + snake(name).upper()


def in_full(method):
    """A method with all that the description leaves out where it is nothing special."""
    result = {"type": method["return_type"]} if "return_type" in method else None
    return {"arguments": [], "return_value": result, "is_const": False, "is_static": False, "is_virtual": False,
            "cpp_name": RENAMED.get(method["name"], method["name"]), **method}


def types_of(method):
    return [told["type"] for told in [*method["arguments"], method["return_value"]] if told]


def lines(texts):
    return "".join(text + "\n" for text in texts)


def includes(headers):
    return lines(f"#include <godot_cpp/{header}>" for header in sorted(headers))


class Binding:
    def __init__(self, api, into, sources):
        self.api, self.into, self.written = api, into, set()
        self.words = {word for text in sources for word in re.findall(r"\w+", text)}
        self.classes = {told["name"]: told for told in api["classes"]}
        self.values = {told["name"]: told for told in api["builtin_classes"]}
        for told in [*api["classes"], *api["builtin_classes"]]:
            told["methods"] = [in_full(method) for method in told.get("methods") or []]
        # The scripts' ClassDB object. In C++, `ClassDB` also makes classes known.
        self.classes["ClassDBSingleton"] = self.classes.pop("ClassDB")
        self.singletons = {told["type"]: told["name"] for told in api["singletons"]}
        self.singletons["ClassDBSingleton"] = "ClassDB"
        sizes = next(told for told in api["builtin_class_sizes"] if told["build_configuration"] == "float_64")
        self.sizes = {told["name"]: told["size"] for told in sizes["sizes"]}
        self.chosen = self.choose(sources)

    def write(self, name, text):
        path = self.into / name
        self.written.add(path)
        text = "// Made by binding/generate.py from what the engine tells about itself.\n" + text
        if not path.exists() or path.read_text() != text:
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(text)

    def write_header(self, name, headers, text):
        self.write(f"include/godot_cpp/{name}", f"#pragma once\n\n{includes(headers)}\nnamespace godot {{\n\n{text}\n}}\n")

    # ---- Which classes ----

    def choose(self, sources):
        by_header = {snake(name): name for name in self.classes}
        asked = {"ClassDBSingleton", "RefCounted"}
        for source in sources:
            asked |= {by_header[header] for header in re.findall(r"<godot_cpp/classes/(\w+)\.hpp>", source)
                      if header in by_header}
        chosen = set()
        while asked:
            name = asked.pop()
            chosen.add(name)
            asked |= ({self.classes[name].get("inherits")} & set(self.classes) | self.needed_whole(name)) - chosen
        return chosen

    def depth(self, name):
        """How far from the root, which has the highest number."""
        return -1 + self.depth(self.classes[name]["inherits"]) if "inherits" in self.classes[name] else 0

    def needed_whole(self, name):
        """The classes that a class's signatures do more with than name them: of their enumerations, and of empty lists."""
        methods = self.classes[name]["methods"]
        owners = {re.split(r"::|\.", type)[1] for method in methods for type in types_of(method)
                  if re.match(r"(enum|bitfield)::\w+\.", type)}
        held = {told["type"].split("::")[1] for method in methods for told in method["arguments"]
                if told["type"].startswith("typedarray::") and "default_value" in told}
        return (owners | held) & set(self.classes) - {name}

    def classes_in(self, method):
        return {part for type in types_of(method) for part in re.split("::|;", type)} & set(self.classes)

    # ---- Words of C++ ----

    def type(self, told):
        """A type as C++ has it; `told` is an argument or a result."""
        if not told:
            return "void"
        name, meta = told["type"], told.get("meta")
        kind, _, rest = name.partition("::")
        if name == "int":
            return {None: "int64_t", "char32": "char32_t"}.get(meta, f"{meta}_t")
        if name == "float":
            return "float" if meta == "float" else "double"
        if kind in ("enum", "bitfield"):
            rest = rest.replace("ClassDB.", "ClassDBSingleton.").replace(".", "::")
            return rest if kind == "enum" else f"BitField<{rest}>"
        if kind in ("typedarray", "typeddictionary"):
            held = ", ".join(self.type({"type": each.split(":")[-1]}).removesuffix(" *") for each in rest.split(";"))
            return f"{'TypedArray' if kind == 'typedarray' else 'TypedDictionary'}<{held}>"
        if name in self.classes:
            return f"Ref<{name}>" if self.classes[name]["is_refcounted"] else f"{name} *"
        return name

    def default(self, argument):
        type, value = self.type(argument), argument["default_value"]
        if type.endswith("*"):
            return "nullptr"
        if argument["type"].startswith("enum::"):
            return f"({type}){value}"
        if value in ("null", '""', '&""', "[]", "{}") or re.match(r"Transform|NodePath|Array\[", value):
            return f"{type}()"
        return value.lstrip("&")

    def parameters(self, method, with_defaults=False):
        texts = []
        for argument in method["arguments"]:
            type = self.type(argument)
            is_plain = type[0].islower() or argument["type"].startswith(("enum::", "bitfield::"))
            texts.append(f"{type}p_{argument['name']}" if type.endswith("*") else
                         f"{type} p_{argument['name']}" if is_plain else f"const {type} &p_{argument['name']}")
            if with_defaults and "default_value" in argument:
                texts[-1] += " = " + self.default(argument)
        return ", ".join(texts)

    def passed(self, method):
        return "".join(f", p_{argument['name']}" for argument in method["arguments"])

    def head(self, method, scope=""):
        """What a method's declaration and its body begin with."""
        return f"{self.type(method['return_value'])} {scope}{method['cpp_name']}"

    # ---- Methods ----

    def declaration(self, method):
        before = "virtual " if method["is_virtual"] else "static " if method["is_static"] else ""
        after = " const" if method["is_const"] else ""
        parameters = self.parameters(method, with_defaults=not method["is_virtual"])
        if not method.get("is_vararg"):
            return f"\t{before}{self.head(method)}({parameters}){after};\n"
        return (f"\ttemplate <typename... Args>\n"
                f"\t{before}{self.head(method)}({parameters}{', ' if parameters else ''}const Args &...p_args){after} {{\n"
                f"\t\tconst internal::Arguments arguments({self.passed(method)[2:]}{', ' if parameters else ''}p_args...);\n"
                f"\t\treturn {method['cpp_name']}_with(arguments.list, arguments.COUNT);\n\t}}\n"
                f"\t{before}{self.head(method)}_with(const Variant *const *p_args, int p_count){after};\n")

    def body(self, owner, method, record, *facts):
        """`record` is what looks the method up by the facts at its first call."""
        if method["cpp_name"] not in self.words:
            return ""
        after = " const" if method["is_const"] else ""
        head, parameters, call, passed = self.head(method, owner + "::"), self.parameters(method), "call", self.passed(method)
        if method.get("is_vararg"):
            head, parameters = head + "_with", "const Variant *const *p_args, int p_count"
            call, passed = "call_with", ", p_args, p_count"
        return (f"{head}({parameters}){after} {{\n"
                f"\tstatic constinit internal::{record} method({', '.join(facts)}, \"{method['name']}\", {method['hash']});\n"
                f"\treturn method.{call}<{self.type(method['return_value'])}>("
                f"{'nullptr' if method['is_static'] else 'this'}{passed});\n}}\n").replace("(, ", "(")

    def question_by_name(self, method):
        """For a method that looks a key up: the same for a name, which is lent to the engine without being copied."""
        parameters = self.parameters(method, with_defaults=True)
        if not method["is_const"] or not parameters.startswith("const Variant &p_key"):
            return ""
        parameters = parameters.replace("Variant", "T", 1)
        return (f"\ttemplate <std::same_as<StringName> T>\n\t{self.head(method)}({parameters}) const {{\n"
                f"\t\treturn {method['cpp_name']}({self.passed(method)[2:].replace('p_key', 'internal::Lent(p_key).value')});"
                f"\n\t}}\n")

    def own_members(self, name):
        """What is written by hand for a class, and the names that it takes."""
        path = HERE / f"members/{snake(name)}.inc"
        text = path.read_text() if path.exists() else ""
        return text, set(re.findall(r"^\t[^\t(]*?(\w+)\(", text, re.M))

    # ---- Values ----

    def value(self, name):
        """Writes the header of a value that the engine keeps to itself, and gives the bodies."""
        told, type = self.values[name], variant_type(name)
        members, taken = self.own_members(name)
        packed = re.match(r"Packed(\w+)Array", name)
        if packed:
            members, taken = self.own_members("PackedArray")
            members = members.replace("PackedArray", name).replace("packed_array", snake(name))
            members = members.replace("ELEMENT", ELEMENTS.get(packed[1], packed[1]))
        bodies = ""
        for made in map(in_full, ({"name": name, **made} for made in told["constructors"])):
            # Zeros are an empty value, but for lists and tables, and all values are copied alike.
            if made["index"] > 1 or made["index"] == 0 and name in ("Array", "Dictionary"):
                members += f"\t{name}({self.parameters(made)});\n"
                bodies += (f"{name}::{name}({self.parameters(made)}) {{\n"
                           f"\tstatic constinit internal::Constructor constructor({type}, {made['index']});\n"
                           f"\tconstructor.make(this{self.passed(made)});\n}}\n")
        for operator in told["operators"]:
            right, result = operator.get("right_type"), operator["return_type"]
            is_by_hand = name == right == "StringName" and result == "bool"
            if operator["name"] in OPERATORS and right in (name, "String", "StringName") and not is_by_hand:
                head = f"operator{operator['name']}(const {right} &p_other) const"
                members += f"\t{result} {head};\n"
                bodies += (f"{result} {name}::{head} {{\n\tstatic constinit internal::Operator asked("
                           f"GDEXTENSION_VARIANT_OP_{OPERATORS[operator['name']]}, {type}, {variant_type(right)});\n"
                           f"\treturn asked.of<{result}>(this, &p_other);\n}}\n")
        for method in told["methods"]:
            if method["name"] not in taken:
                members += self.declaration(method) + self.question_by_name(method)
                bodies += self.body(name, method, "ValueMethod", type)
        named = {*KEPT, "CallableCustom", "Object", "Variant"} - {name}
        self.write_header(f"variant/{snake(name)}.hpp", NEEDS.get(name, ["variant/variant.hpp"]),
                          lines(f"class {each};" for each in sorted(named)) +
                          f"\nclass {name} : public internal::Kept<{type}, {self.sizes[name] // 8}> {{\n"
                          f"public:\n{members}}};\n")
        return bodies

    def maths(self):
        """Vectors and their kin have headers written by hand. What these declare without a body, the engine answers."""
        bodies = ""
        for path in sorted((HERE / "include/godot_cpp/variant").glob("*.hpp")):
            for name, members in re.findall(r"^struct \[\[nodiscard\]\] (\w+) \{(.*?)^\};", path.read_text(), re.S | re.M):
                known = {method["name"]: method for method in self.values[name]["methods"]}
                for static, result, method, parameters, const in re.findall(
                        r"^\t(static )?(\w+) (\w+)\(([^;{}]*)\)( const)?;$", members, re.M):
                    # What gives back more than its result is written by hand.
                    if method in known and method in self.words and "*" not in parameters:
                        parameters = re.sub(r" = ([^,()]|\([^)]*\))+", "", parameters)
                        passed = "".join(", " + each for each in re.findall(r"p_\w+", parameters))
                        bodies += (f"{result} {name}::{method}({parameters}){const} {{\n\tstatic constinit internal::ValueMethod "
                                   f"method({variant_type(name)}, \"{method}\", {known[method]['hash']});\n"
                                   f"\treturn method.call<{result}>({'nullptr' if static else 'this'}{passed});\n}}\n")
        return bodies

    def utilities(self):
        members, bodies = "", ""
        for method in self.api["utility_functions"]:
            method = {**in_full(method), "is_static": True}
            members += self.declaration(method)
            bodies += self.body("UtilityFunctions", method, "UtilityFunction")
        self.write_header("variant/utility_functions.hpp", ["variant/variant.hpp"],
                          f"class UtilityFunctions {{\npublic:\n{members}}};\n")
        return bodies

    # ---- Classes ----

    def enumerations(self, told):
        return "".join(f"enum {enum['name']} {{\n" + lines(f"\t{each['name']} = {each['value']}," for each in enum["values"]) +
                       "};\n" for enum in told)

    def enumeration_names(self, told, scope=""):
        return lines(f"VARIANT_{'BITFIELD' if enum['is_bitfield'] else 'ENUM'}_CAST(godot::{scope}{enum['name']})"
                     for enum in told)

    def engine_class(self, name):
        """Writes a class's header, and gives the bodies."""
        told = self.classes[name]
        parent, enums = told.get("inherits", "Wrapped"), told.get("enums", [])
        # Under this name, the engine knows it.
        known_as = "ClassDB" if name == "ClassDBSingleton" else name
        members, taken = self.own_members(name)
        members += self.enumerations(enums)
        members += lines(f"\tstatic constexpr int64_t {each['name']} = {each['value']};" for each in told.get("constants", []))
        virtuals, bodies = "", f"ENGINE_CLASS_BODIES({name}, {parent})\n"
        if name in self.singletons:
            members += f"\tstatic {name} *get_singleton();\n"
            bodies += (f"{name} *{name}::get_singleton() {{\n"
                       f"\tstatic constinit internal::Singleton singleton(\"{self.singletons[name]}\");\n"
                       f"\treturn singleton.get<{name}>();\n}}\n")
        # Raw pointers are only for what is written in C++. All else is declared, whatever classes have a header: so one
        # more changes no other header. But only where they are all there can a method have a body.
        methods = [method for method in told["methods"]
                   if method["name"] not in taken and not any("*" in type for type in types_of(method))]
        for method in methods:
            members += self.declaration(method)
            if method["is_virtual"]:
                virtuals += (f"\t\tr_list.note<&{name}::{method['name']}, decltype(&T::{method['name']})>"
                             f"(\"{method['name']}\", {method['hash']}u);\n")
                nothing = " return {}; " if method["return_value"] else ""
                bodies += (f"{self.head(method, name + '::')}({self.parameters(method)})"
                           f"{' const' if method['is_const'] else ''} {{{nothing}}}\n")
            elif self.classes_in(method) <= self.chosen:
                bodies += self.body(name, method, "ClassMethod", f'"{known_as}"')
        named = {each for method in methods for each in self.classes_in(method)}
        headers = {f"classes/{snake(each)}.hpp" for each in {parent} & set(self.classes) | self.needed_whole(name)}
        self.write(f"include/godot_cpp/classes/{snake(name)}.hpp", f"""#pragma once

{includes(headers or ["core/type_info.hpp", "variant/typed_array.hpp"])}
namespace godot {{

{lines(f"class {each};" for each in sorted(named - {name}))}
class {name} : public {parent} {{
	ENGINE_CLASS({name}, {parent}, "{known_as}")

public:
{members}
	template <typename T>
	static void list_virtuals(internal::Virtuals &r_list) {{
		{parent}::template list_virtuals<T>(r_list);
{virtuals}	}}
}};

}}

{self.enumeration_names(enums, name + "::")}{includes(["classes/ref.hpp"]) if name == "RefCounted" else ""}""")
        return bodies

    def questions(self):
        """`ClassDB` answers as static functions what scripts ask of its object."""
        members, bodies = "", ""
        for method in self.classes["ClassDBSingleton"]["methods"]:
            asked = f"ClassDBSingleton::get_singleton()->{method['name']}"
            if method["is_vararg"]:
                members += (f"template <typename... Args>\n"
                            f"static {self.head(method)}({self.parameters(method)}, const Args &...p_args) {{\n"
                            f"\treturn {asked}({self.passed(method)[2:]}, p_args...);\n}}\n")
                continue
            members += f"static {self.head(method)}({self.parameters(method, with_defaults=True)});\n"
            if method["name"] in self.words:
                bodies += (f"{self.head(method, 'ClassDB::')}({self.parameters(method)}) {{\n"
                           f"\treturn {asked}({self.passed(method)[2:]});\n}}\n")
        self.write("include/godot_cpp/core/class_db_questions.inc", members)
        return bodies

    # ---- Everything ----

    def write_interface(self, interface):
        """Each function that the engine offers becomes a pointer of the same name."""
        self.write("include/gdextension_interface.h", interface)
        told = re.findall(r"@name (\w+)\n(?:(?!\*/).)*?\*/\s*typedef [^;]*?\(\*(\w+)\)\(", interface, re.S)
        engine = self.api["header"]
        version = ", ".join(str(engine[f"version_{part}"]) for part in ("major", "minor", "patch"))
        self.write("include/godot_cpp/core/interface.hpp",
                   "#pragma once\n\n#include <gdextension_interface.h>\n\nnamespace godot::internal {\n\n" +
                   lines(f"extern {type} {name};" for name, type in told) +
                   f"\ninline constexpr uint32_t DESCRIBED_VERSION[] = {{{version}}};\n"
                   f"inline constexpr char DESCRIBED_ENGINE[] = \"{engine['version_full_name']}\";\n"
                   "void find_interface(GDExtensionInterfaceGetProcAddress p_find);\n\n}\n")
        self.write("src/interface.cpp", includes(["core/interface.hpp"]) + "\nnamespace godot::internal {\n\n" +
                   lines(f"{type} {name};" for name, type in told) +
                   "\nvoid find_interface(GDExtensionInterfaceGetProcAddress p_find) {\n" +
                   lines(f"\t{name} = ({type})p_find(\"{name}\");" for name, type in told) + "}\n\n}\n")

    def write_all(self, interface):
        self.write_interface(interface)
        enums = [enum for enum in self.api["global_enums"] if "." not in enum["name"]]
        self.write_header("classes/global_constants.hpp", [], self.enumerations(enums))
        self.write("include/godot_cpp/classes/global_constants_names.inc", self.enumeration_names(enums))

        classes = sorted(self.chosen)
        bodies = [self.value(name) for name in KEPT] + [self.engine_class(name) for name in classes]
        bodies += [self.maths(), self.utilities(), self.questions()]
        self.write_header("classes/all.hpp", [f"classes/{snake(name)}.hpp" for name in classes], "")
        # Whoever looks for an object's class from the start comes to the nearest first.
        self.write("src/known_classes.cpp", includes(["classes/all.hpp", "core/known_classes.hpp"]) +
                   "\nnamespace godot::internal {\n\nconst KnownClass known_classes[] = {\n" +
                   lines(f"\t{{&{name}::get_class_static, &{name}::_meet}}," for name in sorted(classes, key=self.depth)) +
                   "};\n\n}\n")
        # Longest first, each to the part that has least.
        parts = [""] * PARTS
        for text in sorted(bodies, key=len, reverse=True):
            parts[min(range(PARTS), key=lambda part: len(parts[part]))] += text
        for part, text in enumerate(parts):
            self.write(f"src/bodies_{part}.cpp", includes(["classes/all.hpp", "core/call.hpp", "core/class_db.hpp",
                       "variant/utility_functions.hpp"]) + f"\nnamespace godot {{\n\n{text}\n}}\n")
        for path in self.into.glob("include/godot_cpp/*/*"):
            if path not in self.written:
                path.unlink()


if __name__ == "__main__":
    main()
